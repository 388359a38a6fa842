import type { BusinessId } from '#web/shared/api/businessId.ts';
import { createControllerKeeper, usePublishController } from '#web/shared/publish/usePublishController.ts';
import { createCommunityPublishController } from './communityPublishController.ts';

const controllers = createControllerKeeper(createCommunityPublishController);

/** By the post that is to be edited. Without one the author goes on where they left off. */
export const useCommunityPublish = (postId: BusinessId | '' = '') => usePublishController(controllers, postId);
