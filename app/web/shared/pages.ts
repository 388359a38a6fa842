interface PageFacts {
  /** The kind of screen. The page frame carries it as an attribute, for styles and tests. */
  readonly kind?: string;
  /** It is a list of things to pick from. */
  readonly isList?: true;
}

/** Every page by its address. The route table says what is shown there, and has to know each of them. */
const pages = {
  '/login': {},
  '/register': {},
  '/forgot-password': {},
  '/messages': {},
  '/tasks': { kind: 'tasks', isList: true },
  '/capabilities': { kind: 'capabilities', isList: true },
  '/agents': { kind: 'agents', isList: true },
  '/community': { kind: 'community', isList: true },
  '/profile': { kind: 'profile' },
  '/me': { kind: 'profile' },
  '/profile/themes': { kind: 'themes' },
  '/tasks/publish': { kind: 'task-form' },
  '/tasks/publish/regular': { kind: 'task-form' },
  '/tasks/publish/chat': { kind: 'task-form' },
  '/tasks/publish/materials': { kind: 'task-form' },
  '/tasks/publish/plan': { kind: 'task-form' },
  '/tasks/publish/node': { kind: 'task-form' },
  '/tasks/publish/review': { kind: 'task-form' },
  '/tasks/publish/edit': { kind: 'task-form' },
  '/tasks/publish/workflow': {},
  '/tasks/:taskId': { kind: 'task-detail' },
  '/tasks/:taskId/lifecycle': { kind: 'task-detail' },
  '/tasks/:taskId/nodes/:nodeId/deliver': { kind: 'task-lifecycle' },
  '/tasks/:taskId/nodes/:nodeId/accept': { kind: 'task-lifecycle' },
  '/tasks/:taskId/whole-delivery': { kind: 'task-lifecycle' },
  '/tasks/:taskId/whole-acceptance': { kind: 'task-lifecycle' },
  '/tasks/:taskId/nodes/:nodeId/settlement': { kind: 'task-closure' },
  '/tasks/:taskId/nodes/:nodeId/dispute': { kind: 'task-closure' },
  '/tasks/:taskId/dispute': { kind: 'task-closure' },
  '/tasks/:taskId/final-confirmation': { kind: 'task-closure' },
  '/tasks/:taskId/rating-archive': { kind: 'task-closure' },
  '/disputes/:disputeId': { kind: 'task-closure' },
  '/me/pushes': { kind: 'account-business', isList: true },
  '/friends/add': { kind: 'communication' },
  '/capabilities/publish/:mode': { kind: 'capability-publish' },
  '/capabilities/:capabilityId': { kind: 'capability-detail' },
  '/capabilities/:capabilityId/appointment': { kind: 'capability-form' },
  '/appointments': { kind: 'appointments', isList: true },
  '/appointments/:appointmentId': { kind: 'appointment-detail' },
  '/appointments/:appointmentId/refund': { kind: 'appointment-refund' },
  '/appointments/:appointmentId/dispute': { kind: 'appointment-dispute' },
  '/agents/register': { kind: 'agent-form' },
  '/agents/configure': { kind: 'agent-form' },
  '/agents/listing': { kind: 'agent-form' },
  '/agents/services/:listingId': { kind: 'agent-service' },
  '/agents/services/:listingId/order': { kind: 'agent-order' },
  '/agents/orders/:orderId': { kind: 'agent-order' },
  '/agents/cloud-register': { kind: 'integration' },
  '/agents/connections': { kind: 'integration', isList: true },
  '/agents/connections/:id': { kind: 'integration' },
  '/agents/integrations': { kind: 'integration', isList: true },
  '/agents/integrations/new': { kind: 'integration' },
  '/agents/integrations/:id': { kind: 'integration' },
  '/agents/external-requests/:id': { kind: 'integration' },
  '/agents/:id/external-service': { kind: 'integration' },
  '/agents/:id/test': { kind: 'integration' },
  '/agents/:id/distribution': { kind: 'integration' },
  '/community/publish': { kind: 'community-form' },
  '/cloud-fde/*': { kind: 'fde' },
  '/billing/*': { kind: 'billing' },
  '/notifications': { kind: 'notifications', isList: true },
  '/profile/edit': { kind: 'profile-subpage' },
  '/profile/todos': { kind: 'profile-subpage', isList: true },
  '/profile/wallet': { kind: 'wallet', isList: true },
  '/profile/identity': { kind: 'identity' },
  '/me/identity': { kind: 'identity' },
  '/me/settings': { kind: 'account-business' },
  '/me/data-rights': { kind: 'account-business', isList: true },
  '/me/appeals': { kind: 'account-business', isList: true },
  '/me/invite': { kind: 'account-business', isList: true },
  '/me/agency': { kind: 'account-business' },
  '/me/agency-sharing': { kind: 'account-business' },
  '/me/practice': { kind: 'account-business', isList: true },
  '/health/assessment': { kind: 'health' },
  '/health/plan': { kind: 'health', isList: true },
  '/health/checkin': { kind: 'health', isList: true },
  '/health/reports': { kind: 'health', isList: true },
  '/health/reports/:reportId': { kind: 'health' },
  '/health/devices': { kind: 'health', isList: true },
  '/health/watch': { kind: 'health' },
  '/health/plaza': { kind: 'health', isList: true },
  '/health/emergency-contacts': { kind: 'health', isList: true },
  '/health/alerts/:eventId': { kind: 'health' },
} as const satisfies Record<`/${string}`, PageFacts>;

export type PageAddress = keyof typeof pages;

export const pageCodeRoutes = Object.keys(pages) as readonly PageAddress[];

/** The code under which analytics knows a page: its address without the leading slash; empty for a path that is no page. */
export const pageCodeOf = (path: string): string => pageAt(path)?.slice(1) ?? '';

export const restoredUiKind = (path: string): string | undefined => factsOf(path).kind;

export function isListPage(path: string, search: string): boolean {
  if (path !== '/cloud-fde') return factsOf(path).isList === true;
  const view = new URLSearchParams(search).get('view');
  return view !== 'new' && view !== 'certification';
}

function factsOf(path: string): PageFacts {
  const page = pageAt(path);
  return page ? pages[page] : {};
}

const pageAt = (path: string) => rankedPages.find(({ form }) => form.test(path))?.address;

/**
 * Ranked as the router ranks routes. Two of these that match one path have the same number of segments, so the one with
 * fewer parameters is the more specific, and the earlier one where they are equal.
 */
const rankedPages = pageCodeRoutes
  .map((address) => ({ address, parameters: address.split(':').length, form: formOf(address) }))
  .sort((one, other) => one.parameters - other.parameters);

function formOf(address: PageAddress): RegExp {
  const segments = address.replace(/:\w+/g, '[^/]+').replace('/*', '(/.*)?');
  return new RegExp(`^${segments}/*$`, 'i');
}
