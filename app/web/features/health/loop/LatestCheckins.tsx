import type { HealthCheckinRecord } from '#web/features/health/healthRecords.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';

interface LatestCheckinsProps {
  /** Undefined until they were read. */
  readonly records: readonly HealthCheckinRecord[] | undefined;
  readonly isReading: boolean;
}

export function LatestCheckins({ records, isReading }: LatestCheckinsProps) {
  const translate = useTranslate();
  return (
    <Panel title="最近打卡">
      <p className="tv-hint">{translate('查看每次打卡的时间和结果。')}</p>
      {!records && isReading && <LoadingSkeleton variant="rows" count={3} text="正在读取打卡记录…" />}
      {records?.length === 0 && <PageMessage title="暂无打卡记录" detail="完成本页表单后会写入第一条。" />}
      <ul className="tv-rows">
        {records?.slice(0, 5).map(({ id, createTime, checkinNote }) => (
          <li key={id} className="tv-row">
            <div className="tv-row-main">
              <strong>{timeText(createTime, '时间待回读')}</strong>
              {checkinNote && <small>{checkinNote}</small>}
            </div>
          </li>
        ))}
      </ul>
    </Panel>
  );
}
