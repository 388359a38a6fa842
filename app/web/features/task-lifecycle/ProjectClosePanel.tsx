import type { PublisherCommands } from './publisherCommands.ts';
import type { TaskDetail } from './taskRecords.ts';

/** Not built yet: lets the publisher close a private project. */
export const ProjectClosePanel = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
