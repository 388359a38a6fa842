import type { ComponentProps } from 'react';
import { wholeStateLabel } from '#web/features/task-lifecycle/taskStates.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RecordPage } from '#web/shared/ui/RecordPage.tsx';
import { RichText } from '#web/shared/ui/RichText.tsx';
import type { WholeDeliveryBundle } from './wholeBundle.ts';

interface WholeRecordProps extends Pick<ComponentProps<typeof RecordPage>, 'next' | 'track' | 'children'> {
  readonly eyebrow: string;
  readonly data: WholeDeliveryBundle;
  /** For a task without a standard. */
  readonly fallback: string;
}

/** A task without nodes on the page that delivers or reviews it: what it asks for, how it stands, and what is done with it. */
export function WholeRecord({ eyebrow, data: { task, whole, version }, fallback, ...page }: WholeRecordProps) {
  const translate = useTranslate();
  return (
    <RecordPage
      eyebrow={translate(eyebrow)}
      title={task.title}
      text={task.acceptanceStandard || translate(fallback)}
      figures={[
        { label: '交付方式', value: translate('零节点整单交付') },
        { label: '当前状态', value: translate(whole.stateText || wholeStateLabel(whole.state)) },
        { label: '正式版本', value: version > 0 ? `V${version}` : translate('尚未提交') },
        { label: '整单金额', value: task.taskMode === 'private_project' ? '' : moneyText(whole.amount, '') },
      ].filter(({ value }) => value)}
      proof={[{ label: '任务 ID', value: task.taskId }]}
      {...page}
    />
  );
}

/** The delivered version, as the service keeps it. */
export function WholeContent({ data: { whole, version }, title }: { readonly data: WholeDeliveryBundle; readonly title: string }) {
  const translate = useTranslate();
  return (
    <Panel title={[translate(title), version > 0 && `V${version}`].filter(Boolean).join(' · ')} heading="h3" aria-label={translate(title)}>
      {whole.submitContent ? <RichText text={whole.submitContent} /> : <p className="tv-hint">{translate('尚无正式交付记录。')}</p>}
    </Panel>
  );
}
