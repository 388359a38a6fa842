import { useId } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { ReferenceKind } from './communityPublishApi.ts';
import type { CommunityPublishController } from './communityPublishController.ts';
import { isOpen, shownPost } from './composerState.ts';
import { labelIn, reviewStatusLabels, track } from './labels.ts';
import { visibilities } from './postForm.ts';
import type { PostReview } from './publishSession.ts';

interface PostSettingsProps {
  readonly controller: CommunityPublishController;
  readonly onPick: (kind: ReferenceKind) => void;
}

/** What a post is about, who may see it, and what the reviewers have said so far. */
export function PostSettings({ controller, onPick }: PostSettingsProps) {
  const translate = useTranslate();
  const { session } = useController(controller);
  return (
    <>
      <Panel heading="h3" title="关联内容" text="（选填）" aria-label={translate('关联内容')}>
        <div className="tv-rows">
          <Reference controller={controller} kind="task" name="任务" onPick={onPick} />
          <Reference controller={controller} kind="capability" name="能力卡" onPick={onPick} />
        </div>
      </Panel>
      <Visibility controller={controller} />
      {session && session.reviews.length > 0 && (
        <Panel heading="h3" title="审核记录" aria-label={translate('审核记录')}>
          <ReviewList reviews={session.reviews} />
        </Panel>
      )}
    </>
  );
}

interface ReferenceProps extends PostSettingsProps {
  readonly kind: ReferenceKind;
  readonly name: string;
}

function Reference({ controller, kind, name, onPick }: ReferenceProps) {
  const translate = useTranslate();
  const state = useController(controller);
  const { refProjectId, refCapabilityId, refTitles } = shownPost(state);
  const isLinked = (kind === 'task' ? refProjectId : refCapabilityId) !== '';
  const disabled = !isOpen(state);
  const act = isLinked ? '更换' : '选择';
  return (
    <div className="tv-row">
      <div className="tv-row-main">
        <strong>{(isLinked && refTitles[kind]) || translate(`${isLinked ? '已关联' : '选择'}${name}`)}</strong>
        <small>{translate(name)}</small>
      </div>
      <div className="tv-row-end">
        <button
          className="tv-button is-link is-small"
          type="button"
          aria-label={translate(`${act}${name}`)}
          disabled={disabled}
          data-track={`${track}.openPicker`}
          onClick={() => onPick(kind)}
        >
          {translate(act)}
        </button>
        {isLinked && (
          <button
            className="tv-button is-quiet is-small"
            type="button"
            aria-label={translate(`取消关联${name}`)}
            disabled={disabled}
            data-track={`${track}.button`}
            onClick={() => controller.setReference(kind)}
          >
            {translate('移除')}
          </button>
        )}
      </div>
    </div>
  );
}

function Visibility({ controller }: Pick<PostSettingsProps, 'controller'>) {
  const translate = useTranslate();
  const state = useController(controller);
  const { visibility } = shownPost(state);
  const group = useId();
  return (
    <Panel heading="h3" title="可见范围" aria-label={translate('可见范围')}>
      <div className="tv-field" role="radiogroup" aria-label={translate('可见范围')}>
        {visibilities.map(({ value, label, hint }) => (
          <label key={value} className="tv-check">
            <input
              type="radio"
              name={group}
              checked={visibility === value}
              disabled={!isOpen(state)}
              data-track={`${track}.input`}
              onChange={() => controller.edit({ visibility: value })}
            />
            <span>
              {translate(label)}
              <small>{translate(hint)}</small>
            </span>
          </label>
        ))}
      </div>
      <p className="tv-hint">{translate('提交后进入人工审核，通过后按所选范围展示。')}</p>
    </Panel>
  );
}

const reviewTones = new Map([
  ['approved', 'is-success'],
  ['rejected', 'is-error'],
]);

export function ReviewList({ reviews }: { readonly reviews: readonly PostReview[] }) {
  const translate = useTranslate();
  return (
    <ol className="tv-timeline">
      {reviews.map(({ status, reason, time }) => (
        <li key={`${time} ${status}`} className={reviewTones.get(status)}>
          {translate(labelIn(reviewStatusLabels, status) || '审核记录')}
          <small>{[timeText(time, ''), reason].filter(Boolean).join(' · ')}</small>
        </li>
      ))}
    </ol>
  );
}
