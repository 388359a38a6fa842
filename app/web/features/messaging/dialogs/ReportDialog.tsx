import { reportReasons } from '#web/features/messaging/imLabels.ts';
import { fieldsLike, useKeptFields } from '#web/shared/commands/useKeptFields.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { trackOf } from './ModalFrame.tsx';
import { type SubmitDialogProps, SubmitFrame } from './SubmitFrame.tsx';
import { TextCount } from './TextCount.tsx';

interface ReportDialogProps extends SubmitDialogProps {
  /** What is reported: "用户", "群聊" or "消息". */
  readonly targetLabel: string;
  readonly targetId: string;
  /** `onSent` is called once the service has the report. */
  readonly onSubmit: (reasonCode: string, description: string, onSent: () => void) => void;
}

const longestText = 500;

const blank: { readonly reason: string; readonly text: string } = { reason: reportReasons[0].code, text: '' };

export function ReportDialog({ targetLabel, targetId, onSubmit, ...dialog }: ReportDialogProps) {
  const translate = useTranslate();
  const [typed, write, forget] = useKeptFields(`im-report:${targetId}`, fieldsLike(blank));
  const { reason, text } = { ...blank, ...typed };
  return (
    <SubmitFrame
      {...dialog}
      name="ReportDialog"
      title={`${translate('举报')}${translate(targetLabel)}`}
      description={translate('平台按最小必要原则保存证据，处理结果以工单为准；不可举报自己。')}
      submitText={translate('提交举报')}
      holdsText={text !== ''}
      isDanger
      canSubmit
      onSubmit={() => onSubmit(reason, text.trim(), forget)}
    >
      <div className="tv-choice" role="radiogroup" aria-label={translate('举报')}>
        {reportReasons.map(({ code, label }) => (
          <label key={code}>
            <input
              type="radio"
              name="report-reason"
              checked={code === reason}
              data-track={trackOf('ReportDialog.setReason')}
              onChange={() => write({ reason: code, text })}
            />
            {translate(label)}
          </label>
        ))}
      </div>
      <label className="tv-field">
        <span className="tv-label">{translate('补充说明（选填，最多 500 字）')}</span>
        <textarea
          className="tv-input"
          maxLength={longestText}
          value={text}
          data-track={trackOf('ReportDialog.textarea')}
          onChange={({ target }) => write({ reason, text: target.value })}
        />
        <TextCount text={text} longest={longestText} />
      </label>
    </SubmitFrame>
  );
}
