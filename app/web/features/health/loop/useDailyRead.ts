import { useEffect, useEffectEvent } from 'react';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { shanghaiDayKey } from './shanghaiDay.ts';

interface Dated<Data> {
  readonly day: string;
  readonly found: Data;
}

/** What holds for one day. It is read again for whoever comes back, maybe on the next one, and for whoever stays past midnight. */
export function useDailyRead<Data>(read: () => Promise<Data>, fallback: string) {
  const dated = async (): Promise<Dated<Data>> => ({ day: shanghaiDayKey(), found: await read() });
  const { data, refresh, readAgain, show, ...reading } = useHealthRead(dated, fallback);
  useEffect(() => pollWhileVisible({ tick: refresh, onFocus: true }), [refresh]);
  const followDay = useEffectEvent(() => data && data.day !== shanghaiDayKey() && refresh());
  useEffect(() => pollWhileVisible({ everyMs: 60_000, tick: followDay }), []);
  return {
    ...reading,
    refresh,
    readAgain: async () => (await readAgain()).found,
    data: data?.found,
    /** Not so once midnight has passed since the reading. */
    isOfToday: data?.day === shanghaiDayKey(),
    show: (found: Data) => show({ day: shanghaiDayKey(), found }),
  };
}
