import { Navigate } from 'react-router';

/** Not built yet: offers to go on with an unfinished post. Until then the publish page opens at once. */
export const CommunityPublishEntryDialog = (_: { readonly onClose: () => void }) => <Navigate to="/community/publish?mode=ai" />;
