import { ownAgentsApi } from '#web/features/agents/ownAgents.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';

/** Which services in the market are the user's own: nobody orders those of themselves. None where that cannot be read. */
export function useOwnListings(): readonly BusinessId[] {
  const userId = useCurrentUserId();
  const { data = [] } = useLatestRead(async (signal) => (userId ? ownAgentsApi.all(signal) : []), [userId], { fallback: '' });
  return data.flatMap(({ listingId }) => listingId || []);
}
