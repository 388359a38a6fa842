import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { PublisherCommands } from './publisherCommands.ts';

/** Not built yet: lets the publisher take a task off the market, put it back, or change it. */
export const PublisherListingPanel = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
