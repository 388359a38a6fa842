import { DeskSubject } from '#web/features/task-lifecycle/deskWidgets.tsx';
import { taskStateLabel } from '#web/features/task-lifecycle/taskStates.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { RichText } from '#web/shared/ui/RichText.tsx';
import type { WholeDeliveryBundle } from './wholeBundle.ts';

interface WholeSubjectProps {
  readonly eyebrow: string;
  readonly data: WholeDeliveryBundle;
  /** For a task without a standard. */
  readonly fallback: string;
}

/** What a task without nodes asks for, and how it stands. */
export function WholeSubject({ eyebrow, data: { task, whole, version }, fallback }: WholeSubjectProps) {
  const translate = useTranslate();
  return (
    <DeskSubject
      eyebrow={translate(eyebrow)}
      title={task.title}
      text={task.acceptanceStandard || translate(fallback)}
      figures={[
        { label: '交付方式', value: translate('零节点整单交付') },
        { label: '当前状态', value: translate(whole.stateText || taskStateLabel(whole.state)) },
        { label: '正式版本', value: version > 0 ? `V${version}` : translate('尚未提交') },
      ]}
    />
  );
}

/** The delivered version, as the service keeps it. */
export function WholeContent({ data: { whole, version }, title }: { readonly data: WholeDeliveryBundle; readonly title: string }) {
  const translate = useTranslate();
  return (
    <section className="tv-panel" aria-label={translate(title)}>
      <header className="tv-panel-head">
        <h2>{[translate(title), version > 0 && `V${version}`].filter(Boolean).join(' · ')}</h2>
      </header>
      {whole.submitContent ? <RichText text={whole.submitContent} /> : <p className="tv-hint">{translate('尚无正式交付记录。')}</p>}
    </section>
  );
}
