import type { BusinessId } from '#web/shared/api/businessId.ts';

/** Not built yet: leads to the group conversation of a task. */
export const TaskGroupEntry = (_props: { readonly taskId: BusinessId }) => null;
