import { useEffect, useEffectEvent } from 'react';
import { reportReasonLabel, reportStatusLabel, reportTargetLabel } from '#web/features/messaging/imLabels.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { formatConversationTime } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { ContactList, type ContactViewProps, trackOf } from './contactParts.tsx';

export function ReportsView({ controller, reports: { items, isReading, error, refresh } }: ContactViewProps) {
  const translate = useTranslate();
  const { busy, revision } = useController(controller);
  const readAgain = useEffectEvent(refresh);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each revision asks for a new reading.
  useEffect(() => readAgain(), [revision]);
  return (
    <>
      <header className="contacts-toolbar">
        <h3>
          {translate('全部举报')}
          {items.length > 0 && `（${items.length}）`}
        </h3>
        <RefreshButton isReading={busy || isReading} track={trackOf('setRevision.5')} onPress={controller.refresh} />
      </header>
      <ContactList
        items={items}
        isReading={isReading}
        error={items.length === 0 ? error : ''}
        onRetry={controller.refresh}
        retryTrack="setRevision.6"
        empty="还没有提交过举报，处理结论出来后会显示在这里"
      >
        {({ id, targetType, reasonCode, createdAt, status }) => (
          <li key={id} className="tv-row">
            <div className="tv-row-main">
              <strong>{`${translate(reportTargetLabel(targetType))} · ${translate(reportReasonLabel(reasonCode))}`}</strong>
              <small>{formatConversationTime(createdAt) || translate('举报记录')}</small>
            </div>
            <span className="tv-row-end">{translate(reportStatusLabel(status))}</span>
          </li>
        )}
      </ContactList>
      <ProofDetails
        items={items.map(({ reportNo, reasonCode }) => ({ label: reportNo, value: translate(reportReasonLabel(reasonCode)) }))}
        track={trackOf('reportProof')}
      />
    </>
  );
}
