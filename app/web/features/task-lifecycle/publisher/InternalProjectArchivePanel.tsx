import type { BusinessId } from '#web/shared/api/businessId.ts';

interface InternalProjectArchivePanelProps {
  readonly taskId: BusinessId;
  readonly archived: boolean;
  readonly onArchived: () => void;
}

/** Not built yet: lets its publisher complete and archive a private project. */
export const InternalProjectArchivePanel = (_props: InternalProjectArchivePanelProps) => null;
