import { Navigate } from 'react-router';

/** Not built yet: offers to go on with an unfinished task. Until then the publish page opens at once. */
export const TaskPublishEntryDialog = (_: { readonly onClose: () => void }) => <Navigate to="/tasks/publish/chat" />;
