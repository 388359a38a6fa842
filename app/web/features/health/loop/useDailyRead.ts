import { useEffect } from 'react';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { shanghaiDayKey } from './shanghaiDay.ts';

interface Dated<Data> {
  readonly day: string;
  readonly found: Data;
}

/** What holds for one day. Whoever comes back to the page may come back on the next one, so it is read again then. */
export function useDailyRead<Data>(read: () => Promise<Data>, unread: string) {
  const dated = async (): Promise<Dated<Data>> => ({ day: shanghaiDayKey(), found: await read() });
  const { data, reload, readAgain, show, ...reading } = useHealthRead(dated, unread);
  useEffect(() => pollWhileVisible({ tick: reload, onFocus: true }), [reload]);
  return {
    ...reading,
    reload,
    readAgain: async () => (await readAgain()).found,
    data: data?.found,
    /** Not so once midnight has passed since the reading. */
    isOfToday: data?.day === shanghaiDayKey(),
    show: (found: Data) => show({ day: shanghaiDayKey(), found }),
  };
}
