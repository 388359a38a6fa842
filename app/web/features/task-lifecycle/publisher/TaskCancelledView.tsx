import type { CancelReceipt } from './publisherCommands.ts';

/** Not built yet: takes the place of a task that was just cancelled. */
export const TaskCancelledView = (_props: { readonly receipt: CancelReceipt }) => null;
