import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** Where the pages about capabilities and appointments stand. */
export const capabilityPath = (capabilityId: BusinessId) => `/capabilities/${pathPart(capabilityId)}`;
/** Where users manage what they offer themselves. */
export const ownCapabilitiesPath = '/capabilities?view=mine';
export const bookingPath = (capabilityId: BusinessId) => `${capabilityPath(capabilityId)}/appointment`;
export const appointmentPath = (appointmentId: BusinessId) => `/appointments/${pathPart(appointmentId)}`;
