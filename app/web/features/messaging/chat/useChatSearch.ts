import { useState } from 'react';
import { imApi } from '#web/features/messaging/imApi.ts';
import type { MessageSearchHit } from '#web/features/messaging/imRecords.ts';
import { createLatestRequestRunner } from '#web/shared/async/latestRequest.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';
import type { Chat } from './chatController.ts';

export interface ChatSearch {
  readonly keyword: string;
  /** None while no search is shown. */
  readonly hits: readonly MessageSearchHit[] | undefined;
  readonly searching: boolean;
  /** Why nothing is known of what there is. */
  readonly error: string;
  setKeyword(keyword: string): void;
  run(): void;
  /** Shows the conversation again; the keyword stays. */
  close(): void;
  clear(): void;
}

/** Looks for messages in the open conversation. */
export function useChatSearch(chat: Chat): ChatSearch {
  const [keyword, setKeyword] = useState('');
  const [hits, setHits] = useState<readonly MessageSearchHit[]>();
  const [searching, setSearching] = useState(false);
  const [error, setError] = useState('');
  const [runner] = useState(createLatestRequestRunner);

  function close() {
    runner.invalidate();
    setHits(undefined);
    setError('');
    setSearching(false);
  }

  function end(found: readonly MessageSearchHit[]) {
    setHits(found);
    setSearching(false);
  }

  function run() {
    const wanted = keyword.trim();
    if (!wanted) return close();
    setHits((shown) => shown ?? []);
    setError('');
    setSearching(true);
    void runner.run(
      () => imApi.searchMessages(wanted, chat.id),
      captureSession(),
      end,
      (failure) => {
        setError(failureText(failure, '请求失败'));
        end([]);
      },
    );
  }

  return {
    keyword,
    hits,
    searching,
    error,
    setKeyword,
    run,
    close,
    clear() {
      setKeyword('');
      close();
    },
  };
}
