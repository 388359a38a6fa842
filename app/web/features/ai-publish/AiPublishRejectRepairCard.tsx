import { CircleAlert } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';

export interface RepairChip {
  readonly label: string;
  readonly prompt: string;
  /** The prompt can be sent as it is. Any other one is for the user to finish. */
  readonly immediate: boolean;
}

export const defaultRepairChips: readonly RepairChip[] = [
  { label: '补充交付范围', prompt: '请帮我根据退回原因细化交付范围和验收标准：', immediate: false },
  {
    label: '一键补齐验收标准',
    prompt: '验收标准：交付完整可编辑源文件、核心流程测试截图，并包含一轮合理修改。',
    immediate: true,
  },
  { label: '调整预算或周期', prompt: '预算调整为：', immediate: false },
];

interface AiPublishRejectRepairCardProps {
  readonly rejectReason: string;
  readonly disabled?: boolean;
  readonly title?: string;
  readonly subtitle?: string;
  /** For a review that gave no reason. */
  readonly fallbackReason?: string;
  readonly repairChips?: readonly RepairChip[];
  readonly onPickRepair: (prompt: string, immediate: boolean) => unknown;
}

/** Leads back from a review that was not passed. */
export function AiPublishRejectRepairCard({
  rejectReason,
  disabled = false,
  title = '上次发布审核未通过',
  subtitle = '修改后可直接重新提交',
  fallbackReason = '请根据审核意见补充完善任务信息。',
  repairChips = defaultRepairChips,
  onPickRepair,
}: AiPublishRejectRepairCardProps) {
  const translate = useTranslate();
  return (
    <section className="tv-notice is-error" aria-label={translate('审核退回整改引导')}>
      <CircleAlert className="tv-icon" aria-hidden />
      <div>
        <strong>{translate(title)}</strong>
        <p>{translate(subtitle)}</p>
        <p className="tv-lines">
          {translate('退回原因：')}
          {rejectReason || translate(fallbackReason)}
        </p>
        <div className="tv-buttons">
          {repairChips.map(({ label, prompt, immediate }) => (
            <CommandButton
              key={label}
              look="is-small"
              text={label}
              disabled={disabled}
              track="features/ai-publish/AiPublishMessages.onPickRepair"
              onPress={() => onPickRepair(prompt, immediate)}
            />
          ))}
        </div>
      </div>
    </section>
  );
}
