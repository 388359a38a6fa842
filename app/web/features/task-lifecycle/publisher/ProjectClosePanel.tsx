import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { PublisherCommands } from './publisherCommands.ts';

/** Not built yet: lets the publisher close a private project. */
export const ProjectClosePanel = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
