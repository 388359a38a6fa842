import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createSharedRecord } from '#web/shared/commands/sharedRecord.ts';
import { fdeApi } from './fdeApi.ts';
import type { FdeCase } from './fdeRecords.ts';

export type FdeHomeRecord = ReturnType<typeof createFdeHomeRecord>;
export type FdeCaseRecord = ReturnType<typeof createFdeCaseRecord>;

const fallback = '读取失败，请重试';

/** The user's standing, points and cases, for all panels of a page. What a panel sends goes through a controller of its own. */
export const createFdeHomeRecord = () => createSharedRecord({ read: fdeApi.getHome, fallback });

/** One case, for all panels that show it. */
export function createFdeCaseRecord(id: BusinessId) {
  let newest: FdeCase | undefined;
  let stage = 0;
  let isByClock = false;
  const record = createSharedRecord<FdeCase>({
    async read(signal) {
      const wasAsked = !isByClock;
      try {
        const seen = await fdeApi.getCase(id, signal);
        // A copy of the records may lag behind the one that took the last write.
        if (newest && seen.version < newest.version) return newest;
        if (seen.state !== newest?.state) stage += 1;
        newest = seen;
      } catch (failure) {
        if (wasAsked || !newest) throw failure;
      }
      return newest;
    },
    fallback,
  });
  return {
    id,
    ...record,
    /** How often the case has been seen to move on. It may come back to where it was, and what led on from there is then due again. */
    stage: () => stage,
    /** Nobody waits for this reading, so nobody hears of its failure. */
    async follow() {
      isByClock = true;
      const reading = record.refresh();
      isByClock = false;
      await reading;
    },
  };
}
