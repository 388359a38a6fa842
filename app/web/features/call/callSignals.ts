import type { Row } from '#web/shared/api/answerReaders.ts';
import { callApi, callRequestId } from './callApi.ts';

interface NamedCall {
  readonly callId: string;
  readonly conversationId: string;
}

/** How the request ids of signals name them, where that is not their type. */
const kinds: Readonly<Record<string, string>> = { 'ice-candidate': 'cand', 'media-state': 'media' };

export const sendSignal = (type: string, fields: object, kind = kinds[type] ?? type): Promise<Row> =>
  callApi.sendSignal({ type, ...fields }, callRequestId(kind));

/** Says what the other side would find out anyhow, only later. Never fails. */
export async function tellPeer({ callId, conversationId }: NamedCall, type: string, fields?: object, kind?: string): Promise<void> {
  if (callId && conversationId) await sendSignal(type, { conversationId, callId, ...fields }, kind).catch(() => undefined);
}
