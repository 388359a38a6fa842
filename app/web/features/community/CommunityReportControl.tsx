/*
 * Lets a reader report a post or a comment: a button makes way for a small form with the reasons,
 * and comes back once the report is sent or given up. The control has its own action controller,
 * so its busy state is separate from that of the card around it. What became of the report is told
 * beside whichever of the two is showing. If the report has hidden the content, onHidden follows
 * after a short delay.
 */
import { Flag } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { createCommunityActions } from './communityActions.ts';
import { communityApi } from './communityApi.ts';
import { reportReasons } from './communityRules.ts';
import { Feedback } from './Feedback.tsx';
import './community.css';

interface ReportControlProps {
  readonly type: 'post' | 'comment';
  readonly id: string;
  /** What could be reported, in its first words. */
  readonly about: string;
  /** While something else is done with what could be reported. */
  readonly disabled?: boolean;
  /** The platform has put what was reported out of sight. */
  readonly onHidden: () => void;
}

/** So long one can read what became of the report before it goes together with what was reported. */
const readingTime = 1_500;

const labels = { post: '举报这篇帖子的原因', comment: '举报这条评论的原因' };

export function CommunityReportControl({ type, id, about, disabled = false, onHidden }: ReportControlProps) {
  const translate = useTranslate();
  const [actions] = useState(createCommunityActions);
  const { busy, feedback } = useController(actions);
  /** Undefined until it was opened for the first time. */
  const [isOpen, setOpen] = useState<boolean>();
  // The code of the first pair of code and label, so there is a reason to send even if the reader
  // picks none. A choice outlasts closing the form.
  const [reasonCode, setReasonCode] = useState<string>(reportReasons[0][0]);
  const [isHidden, setHidden] = useState(false);

  // The timer calls the onHidden of the latest render. CommunityPostCard passes a new function
  // each time, and as a dependency it would start the waiting over at every render.
  const leave = useEffectEvent(onHidden);
  useEffect(() => {
    if (!isHidden) return undefined;
    const timer = setTimeout(() => leave(), readingTime);
    // If the control goes away within the 1500 milliseconds, onHidden is not called.
    return () => clearTimeout(timer);
  }, [isHidden]);

  const submit = () =>
    actions.perform(
      'report',
      async (alive) => {
        const { duplicate, hidden } = await communityApi.reportCommunityContent({ targetType: type, targetId: id, reasonCode });
        // The answer may come when the controller is no longer alive; then no state is touched and
        // nothing is told.
        if (!alive()) return '';
        // False and not undefined: this is how the returning button knows that it has to take the
        // focus.
        setOpen(false);
        // A repeated report never starts the removal, even when the service answers that the
        // content is hidden.
        setHidden(!duplicate && hidden);
        // Comes before the question of hiding, so that the words agree with the line above. With
        // duplicate and hidden both true, the reader is told of the duplicate only.
        if (duplicate) return '你已举报过这条内容，平台会尽快核查。';
        return hidden ? '举报已提交，内容已临时隐藏，平台会人工复核。' : '举报已提交，平台会人工核查，不会自动下架。';
      },
      '举报提交失败，请稍后重试',
    );

  // Covers both undefined and false, but only false gives the button the focus; otherwise every
  // card would grab it on mounting.
  if (!isOpen) {
    return (
      <>
        <button
          type="button"
          ref={isOpen === false ? takeFocus : undefined}
          className="tv-button is-quiet is-small"
          aria-description={about}
          disabled={disabled}
          data-track="pages/CommunityPage.setOpen"
          onClick={() => {
            // The form shows feedback too, and would open with the outcome of the previous report.
            actions.clearOutcome();
            setOpen(true);
          }}
        >
          <Flag className="tv-icon is-small" aria-hidden />
          {translate('举报')}
        </button>
        <Feedback feedback={feedback} />
      </>
    );
  }
  // Cancelling is disabled as well, so the form stays until the report has succeeded or failed.
  const isBusy = busy !== '';
  // takeFocus is one function for the whole module, so React calls it when the select appears and
  // not at each render. A function written inline would pull the focus back whenever the control
  // renders.
  return (
    <div className="tv-buttons community-report">
      <select
        ref={takeFocus}
        className="tv-select tv-input"
        aria-label={translate(labels[type])}
        value={reasonCode}
        disabled={isBusy}
        data-track="pages/CommunityPage.select.6"
        onChange={({ target }) => setReasonCode(target.value)}
      >
        {reportReasons.map(([code, label]) => (
          <option key={code} value={code}>
            {translate(label)}
          </option>
        ))}
      </select>
      <CommandButton
        look="is-small is-danger"
        text="提交举报"
        busyText="提交中…"
        isBusy={isBusy}
        track="pages/CommunityPage.submit.2"
        onPress={submit}
      />
      <CommandButton
        look="is-small is-quiet"
        text="取消"
        disabled={isBusy}
        track="pages/CommunityPage.setOpen.2"
        onPress={() => setOpen(false)}
      />
      <Feedback feedback={feedback} />
    </div>
  );
}

/** The button that was pressed has made way for this element. */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true });
