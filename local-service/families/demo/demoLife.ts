import { day } from '#local-service/core/clock.ts';
import type { Core } from '#local-service/core/family.ts';
import { account } from '#local-service/families/account/account.ts';
import { integrations } from '#local-service/families/agents/integrations.ts';
import { listings } from '#local-service/families/agents/listings.ts';
import { assistants } from '#local-service/families/assistants.ts';
import { billing } from '#local-service/families/billing/billing.ts';
import { appointments } from '#local-service/families/capabilities/appointments.ts';
import { community } from '#local-service/families/community/community.ts';
import { disputes } from '#local-service/families/disputes.ts';
import { fde } from '#local-service/families/fde/fde.ts';
import { health } from '#local-service/families/health/health.ts';
import { accountRights } from '#local-service/families/personal/accountRights.ts';
import { agency } from '#local-service/families/personal/agency.ts';
import { serviceOrders } from '#local-service/families/service-orders/serviceOrders.ts';
import { closing } from '#local-service/families/tasks/closing.ts';
import { liveCloudFde } from './cloudFde.ts';
import { handOf } from './hand.ts';
import { liveHealthDays } from './healthDays.ts';
import { playNeighbours } from './neighbours.ts';
import { liveRequests } from './requests.ts';

const inHand = [
  ...[accountRights, agency, appointments, assistants, billing, closing, community],
  ...[disputes, fde, health, integrations, listings, serviceOrders],
];

/**
 * In a demo people are in the middle of their lives, so that each page has something to show and something to do. Tests begin without all
 * this. It goes through the endpoints that the client uses, only earlier.
 */
export function demoLife(core: Core) {
  const { clock, inDemo, family } = core;
  inDemo(0, () => {
    family(account).rememberSince(clock.now() - 14 * day);
    const act = handOf(
      core,
      inHand.map((open) => family<ReturnType<typeof open>>(open)),
    );
    liveCloudFde(core, act);
    liveHealthDays(core, act);
    liveRequests(core, act);
    playNeighbours(core, act);
  });
  return { endpoints: {} };
}
