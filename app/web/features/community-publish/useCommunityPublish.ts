import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createDeskPlace, usePublishDesk } from '#web/shared/publish/usePublishDesk.ts';
import { createCommunityPublishController } from './publishController.ts';

const desks = createDeskPlace(createCommunityPublishController);

/** By the post that is to be edited. Without one the author goes on where they left off. */
export const useCommunityPublish = (postId: BusinessId | '' = '') => usePublishDesk(desks, postId);
