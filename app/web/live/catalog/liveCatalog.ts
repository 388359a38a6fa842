import { readList } from '#web/shared/api/answerReaders.ts';
import { agentServiceCard } from './agentServiceCard.ts';
import { capabilityCard } from './capabilityCard.ts';
import { conversationRow, matchesScope } from './conversationRow.ts';
import { mediaItems } from './mediaItems.ts';
import { tagNames } from './reading.ts';
import { taskCard } from './taskCard.ts';

/** Turns the loosely shaped rows of the service into what the markets show. A missing field becomes a fixed text. */
export const liveCatalog = {
  list: readList,
  tags: tagNames,
  media: mediaItems,
  task: taskCard,
  capability: capabilityCard,
  agent: agentServiceCard,
  conversation: conversationRow,
  matchesScope,
};
