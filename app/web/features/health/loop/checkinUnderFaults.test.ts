import { test } from 'vitest';
import { toPlan } from '#web/features/health/healthRecords.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import { recordIdOf, testCommand } from '#web/testCommand.ts';
import { createCheckinCommand } from './checkinCommand.ts';
import { blankCheckin } from './checkinForm.ts';

const plan = toPlan({ id: 9, items: [] });

test('whatever happens on the way, a check-in is recorded once, and shown only when its report was read', () =>
  testCommand(
    {
      open: () => createCheckinCommand(async () => {}),
      begin: async (checkin, choice) => {
        if (checkin.getState().held) return;
        await checkin.carryOut({ plan, form: { ...blankCheckin, note: `第 ${choice} 次` }, earlier: [], requestId: newRequestId() });
      },
      shownDone: (checkin) => checkin.getState().report?.summary,
      receipt: ({ requestId }) => ({ checkinId: 5, reportId: recordIdOf(requestId) }),
      records(effects, { path }) {
        const found = effects.find(({ requestId }) => path.endsWith(`/${recordIdOf(requestId)}`));
        return found ? { reportId: recordIdOf(found.requestId), summary: found.requestId, exists: true } : { exists: false };
      },
      isFoundByReceipt: true,
    },
    { numRuns: 100 },
  ));
