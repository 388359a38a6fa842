import type { Core } from '#local-service/core/family.ts';
import { flowEndpoints } from './flow.ts';
import { releaseEndpoints } from './release.ts';
import { createSessions } from './sessions.ts';

/** From a wish to a task that others find: how it is written, and how it comes to the market. */
export function publishing(core: Core) {
  const sessions = createSessions(core);
  const release = releaseEndpoints(core, sessions);
  return {
    endpoints: { ...release.endpoints, ...flowEndpoints(core, sessions) },
    control: {
      ...release.control,
      /** The publisher changes the task's name in another window. */
      rename(userId: bigint, title: string) {
        const { session } = sessions.activeOf(userId);
        if (session) sessions.change(session, { form: { ...session.form, title } });
      },
    },
  };
}
