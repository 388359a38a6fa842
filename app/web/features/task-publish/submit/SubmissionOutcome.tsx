import type { PublishTask } from '#web/features/task-publish/publishTask.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { OpenCommandNotice } from '#web/shared/ui/commandNotices.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface SubmissionOutcomeProps<Command> {
  readonly submission: {
    readonly phase: string;
    readonly busy: boolean;
    readonly notice: string;
    readonly error: string;
    readonly held?: Command | undefined;
    readonly detail?: PublishTask | undefined;
    readonly read: () => unknown;
    readonly recover: () => unknown;
    readonly discard: (command: Command) => unknown;
  };
  readonly readLabel: string;
  /** Some commands are never sent a second time. */
  readonly canRepeat?: boolean;
  readonly track: string;
}

/** What became of a submission, and of its review. Where nobody knows, there are ways on: nothing is sent again by itself. */
export function SubmissionOutcome<Command>({ submission, readLabel, canRepeat = true, track }: SubmissionOutcomeProps<Command>) {
  const translate = useTranslate();
  const { phase, busy, notice, error, held, detail, read, recover, discard } = submission;
  const { reviewStatus, rejectReason } = detail?.latestReview ?? {};
  const isRejected = reviewStatus === 3 && detail?.state === 'human_editing';
  return (
    <>
      {isRejected && (
        <Notice
          tone="error"
          title={translate('上次发布审核未通过')}
          text={`${translate('退回原因：')}${rejectReason || translate('请根据审核意见补充完善任务信息。')}`}
        />
      )}
      <Notice tone={phase === 'complete' ? 'success' : 'info'} text={translate(notice)} />
      {phase === 'unknown' && held ? (
        <OpenCommandNotice
          label="提交结果待核对"
          error=""
          copy={error}
          busy={busy}
          actions={[
            { label: readLabel, track: `${track}.read`, act: read },
            ...(canRepeat ? [{ label: '核对未完成请求并继续', track: `${track}.recover`, act: recover }] : []),
            { label: '核对后放弃原请求', track: `${track}.discard`, act: () => discard(held) },
          ]}
        />
      ) : (
        <FocusedNotice tone="error" text={translate(error)} />
      )}
    </>
  );
}
