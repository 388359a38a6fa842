export interface ActiveRun {
  readonly runId: string;
  readonly agentId: string;
  readonly mode: 'local_direct';
  readonly stage: string;
  readonly startedAt: string;
  readonly conversationId: string;
  readonly traceId: string;
}

interface LocalSession {
  readonly agentId: string;
  readonly displayName: string;
  readonly model: string;
  readonly authMode: string;
  readonly connectedAt: string;
  readonly run?: { readonly active: ActiveRun; readonly cancel: () => void };
}

interface HostedSession {
  readonly agentId: string;
  readonly allowCommercial: boolean;
}

export type Sessions = ReturnType<typeof createSessions>;

/** Which agents are connected and hosted on this computer, each user's apart from all others'. */
export function createSessions() {
  const users = new Map<string, { local: Map<string, LocalSession>; hosted: Map<string, HostedSession>; watchers: Set<() => void> }>();

  const of = (userId: string) => {
    const user = users.get(userId) ?? { local: new Map(), hosted: new Map(), watchers: new Set() };
    users.set(userId, user);
    return user;
  };
  const tell = (userId: string) => {
    for (const watcher of of(userId).watchers) watcher();
  };

  return {
    local: (userId: string, agentId: string) => of(userId).local.get(agentId),
    hosted: (userId: string, agentId: string) => of(userId).hosted.get(agentId),

    setLocal(userId: string, session: LocalSession) {
      of(userId).local.set(session.agentId, session);
      tell(userId);
    },
    setHosted(userId: string, session: HostedSession) {
      of(userId).hosted.set(session.agentId, session);
      tell(userId);
    },
    removeHosted(userId: string, agentId: string) {
      of(userId).hosted.delete(agentId);
      tell(userId);
    },
    /** Without an agent all of the user's are disconnected. What they run ends with them. */
    removeLocal(userId: string, agentId?: string) {
      const { local } = of(userId);
      for (const session of [...local.values()].filter((one) => !agentId || one.agentId === agentId)) {
        local.delete(session.agentId);
        session.run?.cancel();
      }
      tell(userId);
    },
    /** Cancels the runs that match; an empty id matches all. */
    cancelRuns(userId: string, runId: string, agentId: string) {
      const runs = [...of(userId).local.values()].flatMap(({ run }) => run ?? []);
      const matching = runs.filter(({ active }) => (!runId || active.runId === runId) && (!agentId || active.agentId === agentId));
      for (const run of matching) run.cancel();
      return matching.length > 0;
    },

    snapshot(userId: string) {
      const { local, hosted } = of(userId);
      return {
        userId,
        localSessions: [...local.values()].map(({ run, ...session }) => ({
          ...session,
          status: run ? 'running' : 'idle',
          activeRun: run?.active,
          activeRunId: run?.active.runId,
        })),
        hostedSessions: [...hosted.values()],
      };
    },
    watch(userId: string, watcher: () => void) {
      const { watchers } = of(userId);
      watchers.add(watcher);
      return () => watchers.delete(watcher);
    },
  };
}
