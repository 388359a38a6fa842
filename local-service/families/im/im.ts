import type { Core } from '#local-service/core/family.ts';
import { createChat } from './chat.ts';
import { controlOf } from './control.ts';
import { seedDemo } from './demo/seed.ts';
import { groups } from './groups.ts';
import { keeping } from './keeping.ts';
import { reading } from './reading.ts';
import { reports } from './reports.ts';
import { scheduled } from './scheduled.ts';
import { settings } from './settings.ts';
import { writing } from './writing.ts';

/** The messenger: conversations and groups with their messages. */
export function im(core: Core) {
  const chat = createChat(core);
  seedDemo(chat);

  return {
    endpoints: {
      ...reading(chat),
      ...writing(chat),
      ...keeping(chat),
      ...scheduled(chat),
      ...groups(chat),
      ...settings(chat),
      ...reports(chat),
    },
    control: controlOf(chat),
    chat,
  };
}
