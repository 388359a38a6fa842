import { Phone, PhoneIncoming } from 'lucide-react';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { formatMessageTime } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { callApi } from './callApi.ts';
import { type CallHistoryEntry, toCallHistory } from './callRecords.ts';
import { callDurationText, callStatusLabel } from './callRules.ts';
import './CallView.css';

interface CallHistoryDialogProps {
  /** What the page calls the other one in a conversation; empty when it does not know. */
  readonly peerNameIn: (conversationId: string) => string;
  readonly onClose: () => void;
}

export function CallHistoryDialog({ peerNameIn, onClose }: CallHistoryDialogProps) {
  const translate = useTranslate();
  const {
    data: calls = [],
    isReading,
    error,
  } = useLatestRead(() => callApi.getHistory(50).then(toCallHistory), [], {
    fallback: '通话记录读取失败',
  });
  const note = error || (!isReading && calls.length === 0 && '还没有通话记录');
  return (
    <ModalDialog open label={translate('通话记录')} cancelOnBackdrop track="features/call/CallSurface.onClose" onCancel={onClose}>
      <div className="call-history" data-track="features/call/CallSurface.div">
        <DialogHead
          title={translate('通话记录')}
          closeLabel={translate('关闭')}
          track="features/call/CallSurface.onClose.2"
          onClose={onClose}
        >
          {translate('记录来自服务端，含未接来电与失败原因。')}
        </DialogHead>
        <div className="tv-dialog-body">
          {isReading && <LoadingSkeleton variant="rows" text="正在读取通话记录" />}
          {note && (
            <p className={error ? 'tv-error' : 'tv-hint'} role={error ? 'alert' : 'status'}>
              {translate(note)}
            </p>
          )}
          <ul className="tv-rows">
            {calls.map((call) => (
              <HistoryRow key={call.id || call.callId} call={call} peerName={peerNameIn(call.conversationId)} />
            ))}
          </ul>
        </div>
        <div className="tv-dialog-foot">
          <button className="tv-button" type="button" data-track="features/call/CallSurface.onClose.3" onClick={onClose}>
            {translate('关闭')}
          </button>
        </div>
      </div>
    </ModalDialog>
  );
}

function HistoryRow({ call, peerName }: { readonly call: CallHistoryEntry; readonly peerName: string }) {
  const translate = useTranslate();
  const isIncoming = call.direction === 'incoming';
  const Icon = isIncoming ? PhoneIncoming : Phone;
  const kind = [translate(isIncoming ? '来电' : '呼出'), translate(call.callType === 'audio' ? '语音' : '视频'), peerName];
  const facts = [translate(callStatusLabel(call.status)), callDurationText(call.durationSeconds), call.failureReason];
  return (
    <li className="tv-row">
      <Icon className="tv-icon" aria-hidden />
      <div className="tv-row-main">
        <strong>{kind.filter(Boolean).join(' · ')}</strong>
        <small>{facts.filter(Boolean).join(' · ')}</small>
      </div>
      <time className="tv-row-end">{formatMessageTime(call.createdAt)}</time>
    </li>
  );
}
