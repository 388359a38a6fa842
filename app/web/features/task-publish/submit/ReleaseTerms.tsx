import { DestinationFields } from '#web/features/task-publish/DestinationFields.tsx';
import type { TaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';
import { InviteCandidatePicker } from './InviteCandidatePicker.tsx';
import { InviteeField } from './InviteeField.tsx';
import type { ConfirmChoices } from './nodeConfirmController.ts';

const track = 'features/task-publish/TaskPublishReviewPanel';
const daysRule = '领取后1–365天；不改变总体工期。';

interface ReleaseTermsProps {
  readonly draft: TaskPublishDraft;
  readonly update: (changes: Partial<TaskPublishDraft>) => void;
  readonly choices: ConfirmChoices;
  /** Why the list of the invited can't stay as it is. */
  readonly missing: string;
  readonly isLocked: boolean;
  readonly isWhole: boolean;
  /** A whole delivery still lacks its days. */
  readonly needsDays: boolean;
}

/** Who will see the task, and what is agreed on with those who take it. */
export function ReleaseTerms({ draft, update, choices, missing, isLocked, isWhole, needsDays }: ReleaseTermsProps) {
  const translate = useTranslate();
  const { taskMode, publishVisibility, serverTaskId = '' } = draft;
  const isInternal = taskMode === 'private_project';
  const isInvited = isInternal || publishVisibility === 'private';
  const invite = (inviteUserIds: string) => update({ inviteUserIds });
  return (
    <div className="tv-panel tv-formgrid">
      <div>
        <div className="tv-pair">
          <DestinationFields
            draft={draft}
            edit={update}
            disabled={isLocked}
            prefix="确认"
            tracks={[`${track}.select`, `${track}.select.2`]}
          />
          {!isInternal && (
            <SelectField
              title="返工次数上限"
              value={choices.revisionLimit}
              disabled={isLocked}
              options={['0', '1', '2', '3', '4', '5'].map((times) => [times, `${times} 次`] as const)}
              track={`${track}.select.3`}
              onChange={(revisionLimit) => update({ revisionLimit })}
            />
          )}
          {!isInternal && isWhole && (
            <FormField title="整单交付时限" hint={daysRule} error={needsDays ? daysRule : undefined}>
              <span className="tv-affix">
                <input
                  inputMode="numeric"
                  autoComplete="off"
                  value={choices.deliveryDays}
                  disabled={isLocked}
                  aria-invalid={needsDays}
                  data-track={`${track}.input`}
                  onChange={({ target }) => update({ wholeDeliveryDays: target.value })}
                />
                <span aria-hidden>{translate('天')}</span>
              </span>
            </FormField>
          )}
        </div>
        {isInvited && (
          <InviteeField
            value={choices.inviteUserIds}
            isOptional={isInternal}
            missing={missing}
            disabled={isLocked}
            track={`${track}.input.2`}
            onChange={invite}
          />
        )}
        <p className="tv-hint">
          {translate(
            isInternal
              ? '确认后进入内部项目执行并建立项目空间与群组，免市场审核和平台托管。'
              : '确认节点即提交人工审核，审核前不公开。返工约定和节点交付时限随本次确认保存。',
          )}
        </p>
      </div>
      {isInvited && <InviteCandidatePicker taskId={serverTaskId} value={choices.inviteUserIds} disabled={isLocked} onChange={invite} />}
    </div>
  );
}
