import { Navigate } from 'react-router';

/** Not built yet: offers to go on with an unfinished capability card. Until then the publish page opens at once. */
export const CapabilityResumeDialog = (_: { readonly onClose: () => void }) => <Navigate to="/capabilities/publish/chat" />;
