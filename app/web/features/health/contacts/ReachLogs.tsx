import { HealthErrorLine, HealthNothing } from '#web/features/health/HealthUi.tsx';
import type { EmergencyReachLog } from '#web/features/health/healthRecords.ts';
import type { HealthRead } from '#web/features/health/useHealthRead.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';

/** Whether the last alarms reached those who should know of them. */
export function ReachLogs({ data: logs, error }: HealthRead<readonly EmergencyReachLog[]>) {
  return (
    <Panel title="最近告警触达记录" text="每次心跳暂停或 SOS 告警，平台对每位联系人的短信 / 站内通知结果都记在这里。">
      <HealthErrorLine message={error} />
      {logs?.length === 0 && <HealthNothing title="还没有触达记录" text="告警发生后，这里会列出每位联系人是否收到了提醒。" />}
      <ul className="tv-rows">
        {logs?.map((log) => (
          <ReachLog key={log.id} log={log} />
        ))}
      </ul>
    </Panel>
  );
}

function ReachLog({ log }: { readonly log: EmergencyReachLog }) {
  const translate = useTranslate();
  const { alertText, channelText, reachStatus, reachStatusText, contactName, contactPhoneMasked, createTime, failReason } = log;
  const isSent = reachStatus === 'sent';
  const person = contactName ? `${contactName} ${contactPhoneMasked}`.trim() : translate('没有可联系的人');
  const details = [person, timeText(createTime, ''), isSent && (reachStatusText || translate('已发送')), failReason];
  return (
    <li className="tv-row">
      <div className="tv-row-main">
        <strong>{`${alertText || translate('健康紧急告警')} · ${channelText || translate('未触达')}`}</strong>
        <small>{details.filter(Boolean).join(' · ')}</small>
      </div>
      {!isSent && <span className="tv-row-end">{reachStatusText || translate('未发送')}</span>}
    </li>
  );
}
