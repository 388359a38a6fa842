/** The kind of screen that a path shows. The page frame bears it for styles and tests. */
export function restoredUiKind(path: string): string | undefined {
  // Drops one trailing slash, so "/tasks/" is looked up as "/tasks". The root would become empty
  // and is put back; it has no entry and ends as undefined.
  const clean = path.replace(/\/$/, '') || '/';
  // Finds paths without an id directly, such as "/tasks/publish", before any pattern is tried.
  const exact = restoredUiKinds[clean];
  if (exact) return exact;
  // Everything below these two roots shares one kind, whatever its depth or ids:
  // "/billing/plans/3" is "billing" though the table has no such entry.
  if (clean.startsWith('/billing/')) return 'billing';
  if (clean.startsWith('/cloud-fde/')) return 'fde';
  // The order of the table does not matter here: a numeric segment fits only a placeholder and
  // other text only itself, so no two of its patterns fit the same path.
  return Object.entries(restoredUiKinds).find(([pattern]) => matches(pattern, clean))?.[1];
}

/**
 * Compares segment by segment. "/tasks/12/nodes/3/deliver" fits
 * "/tasks/:taskId/nodes/:nodeId/deliver": both split into six parts, the first one empty, with 12
 * and 3 standing at the placeholders.
 */
function matches(pattern: string, path: string): boolean {
  const expected = pattern.split('/');
  const given = path.split('/');
  // The lengths must agree first, or "/tasks/12/more" would pass as "/tasks/:taskId". A
  // placeholder takes only a positive whole number without leading zeros, so "/tasks/0" and
  // "/tasks/007" have no kind.
  return (
    expected.length === given.length &&
    expected.every((segment, place) => (segment.startsWith(':') ? /^[1-9]\d*$/.test(given[place] ?? '') : segment === given[place]))
  );
}

/**
 * Only the colon of a placeholder counts; the name after it is never read. A new page with a fixed
 * word in its path needs its own entry, since no placeholder takes a word. The table may stand
 * below the functions because they read it only when called.
 */
const restoredUiKinds: Readonly<Record<string, string>> = {
  '/tasks': 'tasks',
  '/capabilities': 'capabilities',
  '/agents': 'agents',
  '/community': 'community',
  '/profile': 'profile',
  '/profile/themes': 'themes',
  '/tasks/:taskId': 'task-detail',
  '/tasks/publish': 'task-form',
  '/tasks/publish/regular': 'task-form',
  '/tasks/publish/chat': 'task-form',
  '/tasks/publish/materials': 'task-form',
  '/tasks/publish/plan': 'task-form',
  '/tasks/publish/node': 'task-form',
  '/tasks/publish/review': 'task-form',
  '/tasks/publish/edit': 'task-form',
  '/capabilities/:capabilityId': 'capability-detail',
  '/capabilities/:capabilityId/appointment': 'capability-form',
  '/appointments': 'appointments',
  '/appointments/:appointmentId': 'appointment-detail',
  '/appointments/:appointmentId/refund': 'appointment-refund',
  '/appointments/:appointmentId/dispute': 'appointment-dispute',
  '/cloud-fde': 'fde',
  '/billing': 'billing',
  '/cloud-fde/cases/:caseId': 'fde',
  '/community/publish': 'community-form',
  '/capabilities/publish/form': 'capability-publish',
  '/capabilities/publish/chat': 'capability-publish',
  '/profile/edit': 'profile-subpage',
  '/profile/todos': 'profile-subpage',
  '/profile/wallet': 'wallet',
  '/notifications': 'notifications',
  '/me/settings': 'account-business',
  '/me/data-rights': 'account-business',
  '/me/appeals': 'account-business',
  '/me/identity': 'identity',
  '/me/invite': 'account-business',
  '/me/agency': 'account-business',
  '/me/agency-sharing': 'account-business',
  '/me/practice': 'account-business',
  '/me/pushes': 'account-business',
  '/health/assessment': 'health',
  '/health/plan': 'health',
  '/health/checkin': 'health',
  '/health/reports': 'health',
  '/health/reports/:reportId': 'health',
  '/health/watch': 'health',
  '/health/devices': 'health',
  '/health/emergency-contacts': 'health',
  '/health/plaza': 'health',
  '/health/alerts/:eventId': 'health',
  '/agents/register': 'agent-form',
  '/agents/configure': 'agent-form',
  '/agents/listing': 'agent-form',
  '/agents/connections': 'integration',
  '/agents/connections/:id': 'integration',
  '/agents/connections/new': 'integration',
  '/agents/cloud-register': 'integration',
  '/agents/:id/external-service': 'integration',
  '/agents/:id/test': 'integration',
  '/agents/:id/distribution': 'integration',
  '/agents/integrations': 'integration',
  '/agents/integrations/new': 'integration',
  '/agents/integrations/:id': 'integration',
  '/agents/external-requests/:id': 'integration',
  '/agents/services/:listingId': 'agent-service',
  '/agents/services/:listingId/order': 'agent-order',
  '/agents/orders/:orderId': 'agent-order',
  '/tasks/:taskId/nodes/:nodeId/deliver': 'task-lifecycle',
  '/tasks/:taskId/nodes/:nodeId/accept': 'task-lifecycle',
  '/tasks/:taskId/whole-delivery': 'task-lifecycle',
  '/tasks/:taskId/whole-acceptance': 'task-lifecycle',
  '/tasks/:taskId/nodes/:nodeId/settlement': 'task-closure',
  '/tasks/:taskId/final-confirmation': 'task-closure',
  '/tasks/:taskId/dispute': 'task-closure',
  '/tasks/:taskId/nodes/:nodeId/dispute': 'task-closure',
  '/disputes/:disputeId': 'task-closure',
  '/tasks/:taskId/rating-archive': 'task-closure',
  '/friends/add': 'communication',
  '/me': 'profile',
  '/profile/identity': 'identity',
  '/tasks/:taskId/lifecycle': 'task-detail',
  '/capabilities/publish/regular': 'capability-publish',
};
