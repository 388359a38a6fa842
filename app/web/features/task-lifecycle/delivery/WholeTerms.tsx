import { timeText } from '#web/shared/format/serviceTime.ts';
import { asSentence } from '#web/shared/format/text.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { WholeDeliveryBundle } from './wholeBundle.ts';

/** What was agreed about times and revisions, and how far it is used up. */
export function WholeTerms({ data: { task, whole, terms } }: { readonly data: WholeDeliveryBundle }) {
  const translate = useTranslate();
  const times = (count: number | undefined) => count !== undefined && `${count} ${translate('次')}`;
  const { dueAt = '', overdue = false, autoAcceptAt = '', reclaim } = terms.data?.whole ?? {};
  const facts = [
    { label: '返工上限', value: times(whole.revisionLimit) || translate('未约定') },
    { label: '剩余', value: times(whole.revisionRemaining) },
    { label: '交付期限', value: timeText(dueAt, '') },
    { label: '自动验收时间', value: timeText(autoAcceptAt, '') },
    { label: '逾期收回状态', value: reclaim && translate(reclaim.status === 'objected' ? '承接方已提出异议' : '发布方已申请收回') },
  ].flatMap(({ label, value }) => (value ? { label, value } : []));
  return (
    <Panel title="履约约定与状态" heading="h3" aria-label={translate('整单履约约定')}>
      {terms.error && (
        <Notice
          tone="error"
          text={`${translate('约定读取失败：')}${asSentence(terms.error)}${translate('请重新核对；提交资格仍由服务端判定。')}`}
        />
      )}
      {task.taskMode === 'private_project' ? (
        <p className="tv-hint">{translate('内部项目不适用市场履约约定。')}</p>
      ) : (
        <Facts look="is-rows" items={facts} />
      )}
      {overdue && <Notice tone="warning" text={translate('当前交付已逾期，请核对服务端处理状态。')} />}
      <p className="tv-hint">{translate('交付提交不代表验收通过或资金到账。')}</p>
    </Panel>
  );
}
