import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import type { WholeDeliveryBundle } from './wholeBundle.ts';

/** What became of a submission. */
const verdicts = new Map([
  [1, { label: '待验收', tone: 'is-warning' }],
  [2, { label: '已通过', tone: 'is-success' }],
  [3, { label: '已退回', tone: 'is-error' }],
]);

/** The service tells of no more. */
const mostVersions = 20;

/** All that was delivered for a task without nodes, the newest first. */
export function WholeVersions({ data: { whole } }: { readonly data: WholeDeliveryBundle }) {
  const translate = useTranslate();
  const versions = whole.submissions.toSorted((one, other) => Number(other.submitNo) - Number(one.submitNo));
  return (
    <Panel title="交付版本历史" heading="h3" aria-label={translate('正式整单记录')}>
      {versions.length === 0 && <p className="tv-hint">{translate('提交后可查看正式版本记录。')}</p>}
      <ol className="tv-timeline">
        {versions.map(({ submitNo, status, submitTime, reviewTime, rejectReason }) => {
          const { label, tone } = verdicts.get(status ?? 0) ?? { label: status ? '已结束' : '状态待确认', tone: '' };
          const facts = [
            { name: '提交：', value: timeText(submitTime, '') },
            { name: '验收：', value: timeText(reviewTime, '') },
            { name: '返工意见：', value: rejectReason },
          ];
          return (
            <li key={submitNo} className={tone}>
              {`V${submitNo} · ${translate(label)}`}
              {facts.map(({ name, value }) => value && <small key={name}>{translate(name) + value}</small>)}
            </li>
          );
        })}
      </ol>
      {versions.length >= mostVersions && <p className="tv-hint">{translate('只显示最近 20 个版本。')}</p>}
    </Panel>
  );
}
