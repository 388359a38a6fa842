import { useEffect, useEffectEvent } from 'react';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { RealtimeSignal } from '#web/shared/realtime/frames.ts';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { keepInFrame } from '#web/shared/ui/keptInFrame.ts';
import { showToast } from '#web/shared/ui/toasts.ts';
import { CallView, type CallViewProps } from './CallView.tsx';
import { callEngine } from './callEngine.ts';

export { CallHistoryDialog } from './CallHistoryDialog.tsx';

/** The call of the messages page. Whoever goes to another page takes it along. */
export function CallPanel(props: CallViewProps) {
  const takeAlong = useEffectEvent(() => {
    const { state, conversationId } = callEngine.getInfo();
    if (state !== 'idle') keepInFrame(<CallOnTheWay peerName={props.peerNameIn(conversationId)} />);
  });
  useEffect(() => {
    keepInFrame(null);
    return () => takeAlong();
  }, []);
  return <CallView {...props} />;
}

/** Without it nobody could hear the other one there, or hang up, and the end of the call would go unnoticed. */
function CallOnTheWay({ peerName }: { readonly peerName: string }) {
  const translate = useTranslate();
  // It may have ended with its account while no page stood that could hear of it: the next one's calls are with other people.
  useEffect(() => {
    if (callEngine.getInfo().state === 'idle') keepInFrame(null);
  }, []);
  useEffect(() => {
    const follow = ({ type }: RealtimeSignal) => void (type === 'im.call_signal' && callEngine.pumpPendingSignals());
    return subscribeRealtime(follow, callEngine.pumpPendingSignals);
  }, []);
  // Where no hints come, the camera must not stay on after the other one has hung up.
  useEffect(() => pollWhileVisible({ everyMs: 5_000, tick: callEngine.pumpPendingSignals }), []);

  function end(reason: string) {
    keepInFrame(null);
    showToast(translate(reason));
  }
  return <CallView peerNameIn={() => peerName} onEnded={end} />;
}
