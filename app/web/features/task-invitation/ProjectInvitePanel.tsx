import type { ReactNode } from 'react';
import type { BusinessId } from '#web/shared/api/businessId.ts';

interface ProjectInvitePanelProps {
  readonly taskId: BusinessId;
  readonly heading: ReactNode;
}

/** Not built yet: lets the publisher of a private project invite friends into it. */
export const ProjectInvitePanel = (_props: ProjectInvitePanelProps) => null;
