import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useSearchParams } from 'react-router';
import { openFdeReception } from '#web/features/cloud-fde/fdeApi.ts';
import type { Inbox } from '#web/features/messaging/list/inboxController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

interface AddressActions {
  readonly inbox: Inbox;
  /** The conversation that the user has opened last. */
  readonly openedId: string;
  readonly openConversation: (id: string) => void;
  readonly openSavedMessages: () => void;
  readonly notify: (text: string) => void;
}

const conversationKeys = ['conversationId', 'conversation'];

/** The conversation that an address asks for. */
export const conversationInAddress = (query: URLSearchParams): string =>
  conversationKeys.map((name) => query.get(name)?.trim()).find(Boolean) ?? '';

/** A change of the address that takes names out of it. */
export const without =
  (...names: readonly string[]) =>
  (query: URLSearchParams): URLSearchParams => {
    for (const name of names) query.delete(name);
    return query;
  };

/** What the address asked for and did not get. */
export interface FailedRequest {
  readonly error: string;
  readonly retry: () => void;
}

/** Does what the address asks for. What has been done leaves the address, so that a reload does not repeat it. */
export function useAddressRequests({ inbox, openedId, openConversation, openSavedMessages, notify }: AddressActions): FailedRequest {
  const [query, setQuery] = useSearchParams();
  const [receptionRequestId] = useState(newRequestId);
  const [error, setError] = useState('');
  const [attempt, setAttempt] = useState(0);
  const latest = useRef(0);

  async function open(id: string, names: readonly string[], isLatest: () => boolean) {
    if (!inbox.find(id)) await inbox.load();
    if (!isLatest()) return;
    setQuery(without(...names), { replace: true });
    // Of a list that could not be read nobody knows. When it comes, the conversation opens if it is there.
    if (inbox.find(id) || inbox.getState().conversations.length === 0) openConversation(id);
    else notify('业务会话不在当前消息列表中，请稍后刷新重试');
  }

  async function openReception(isLatest: () => boolean) {
    notify('正在打开云 FDE 会话…');
    try {
      const id = await openFdeReception(receptionRequestId);
      if (!isLatest()) return;
      notify('直接在当前会话交代要办的事情，云 FDE 会负责整理和跟进。');
      await open(id, ['cloudFde'], isLatest);
    } catch (failure) {
      if (isLatest()) setError(failureText(failure, '云 FDE 会话暂未打开，请重试'));
    }
  }

  const follow = useEffectEvent((address: URLSearchParams) => {
    latest.current += 1;
    const round = latest.current;
    const isLatest = () => latest.current === round;
    setError('');
    const id = conversationInAddress(address);
    if (id) void open(id, conversationKeys, isLatest);
    if (address.get('cloudFde') === '1') void openReception(isLatest);
    if (address.get('dialog') === 'saved') {
      setQuery(without('dialog'), { replace: true });
      openSavedMessages();
    }
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt does again what the address still asks for.
  useEffect(() => {
    follow(query);
    return () => {
      latest.current += 1;
    };
  }, [query, attempt]);

  /** Whoever opens another conversation meanwhile must not write on in the one that was still on its way. */
  const drop = useEffectEvent(() => {
    const asksForOne = conversationInAddress(query) !== '' || query.has('cloudFde');
    if (asksForOne && !error) setQuery(without(...conversationKeys, 'cloudFde'), { replace: true });
  });
  useEffect(() => {
    if (openedId) drop();
  }, [openedId]);

  return { error, retry: () => setAttempt((count) => count + 1) };
}
