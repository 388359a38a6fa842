import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { PublisherCommands } from './publisherCommands.ts';

/** Not built yet: lets the publisher cancel a task of the market. */
export const MarketCancelPanel = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
