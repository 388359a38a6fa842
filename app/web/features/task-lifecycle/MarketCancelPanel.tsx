import type { PublisherCommands } from './publisherCommands.ts';
import type { TaskDetail } from './taskRecords.ts';

/** Not built yet: lets the publisher cancel a task of the market. */
export const MarketCancelPanel = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
