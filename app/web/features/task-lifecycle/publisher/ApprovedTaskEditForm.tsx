import type { TaskDetail } from '#web/features/task-lifecycle/taskRecords.ts';
import type { PublisherCommands } from './publisherCommands.ts';

/** Not built yet: lets the publisher change the texts of an approved task, which is then reviewed again. */
export const ApprovedTaskEditForm = (_props: { readonly detail: TaskDetail; readonly publisher: PublisherCommands }) => null;
