import { useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { createPublishPanel, heldRecord, type PanelOperation, type PublishPanelState, startPanel } from './publishPanel.ts';
import type { PublishSession } from './publishRecords.ts';
import { PublishBundleError } from './readPublishBundle.ts';
import type { TaskPublishDraft } from './taskDraft.ts';

/** The account's active session beside what a part of the publish page makes of it. */
export interface SessionPanelState extends PublishPanelState {
  /** As it was last read. */
  readonly active: PublishSession | undefined;
}

interface SessionPanelOptions {
  readonly fallback: string;
  /** The session, if it may still be written. */
  readonly read: (signal: AbortSignal) => Promise<PublishSession>;
  /** What the user relies on. A write stops when it is no longer what is shown. */
  readonly relevant: (session: PublishSession) => unknown;
  readonly moved: readonly [phase: 'conflict' | 'blocked', text: string];
}

/** What writes to one part of the session: each change rests on what the user saw, and ends in what the account shows. */
export function createSessionPanel<Write>({ fallback, read, relevant, moved }: SessionPanelOptions) {
  const pending = heldRecord<Write>();
  const panel = createPublishPanel<SessionPanelState, Write>({ initial: { ...startPanel, active: undefined }, pending, fallback });
  const { getState, change } = panel;

  const isShown = (session: PublishSession) => {
    const { active } = getState();
    return active !== undefined && payloadSignature(relevant(active)) === payloadSignature(relevant(session));
  };

  return {
    ...panel,
    pending,
    isShown,
    /** Whether a write may begin. */
    isOpen: () => {
      const { phase, busy } = getState();
      return phase === 'ready' && !busy && pending.read() === undefined;
    },
    /** The session as it is now, which has to be the one on the screen. Shows the other one if it is not. */
    async readUnmoved({ still, signal }: Pick<PanelOperation<Write>, 'still' | 'signal'>): Promise<PublishSession> {
      const session = await still(read(signal));
      if (isShown(session)) return session;
      change({ active: session });
      throw new PublishBundleError(...moved);
    },
    /** What was said of the last write, or was missing for it, no longer holds for a text that has changed. */
    edited: () => change(getState().phase === 'ready' ? { notice: '', error: '' } : { notice: '' }),
  };
}

export interface SessionPanelLink {
  readonly enabled: boolean;
  /** Both are empty until the draft was saved to the account. */
  readonly sessionId: BusinessId | '';
  readonly taskId: BusinessId | '';
  /** The account's revision, as another part of the page has seen it. Who has not, reads again. */
  readonly revision?: string | undefined;
}

/** What the account holds of this draft. */
export const linkOf = ({ serverSessionId = '', serverTaskId = '' }: TaskPublishDraft) => ({
  enabled: true,
  sessionId: serverSessionId,
  taskId: serverTaskId,
});

interface LinkedPanel {
  getState(): SessionPanelState;
  subscribe(listener: () => void): () => void;
  read(): unknown;
  ended(): Promise<unknown>;
}

/**
 * The panel of this session and this user, read once it is needed. It always calls the latest callbacks. Once its view is left it carries
 * out what was pressed all the same, but calls nobody back.
 */
export function useSessionPanel<Options extends SessionPanelLink, Made extends LinkedPanel>(
  options: Options,
  create: (link: SessionPanelLink, callbacks: () => Options | undefined) => Made,
): Made & SessionPanelState {
  const { enabled, sessionId, taskId, revision } = options;
  const userId = useCurrentUserId();
  const shown = useRef<{ readonly panel: Made; readonly options: Options }>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another draft or another user starts afresh.
  const panel = useMemo(() => {
    const made: Made = create(options, () => (shown.current?.panel === made ? shown.current.options : undefined));
    return made;
  }, [create, sessionId, taskId, userId]);
  useLayoutEffect(() => {
    shown.current = { panel, options };
    return () => {
      shown.current = undefined;
    };
  });
  useEffect(() => {
    if (enabled && userId) void panel.read();
  }, [panel, enabled, userId]);
  useEffect(() => {
    if (!enabled || !revision) return;
    let isLatest = true;
    // A reading that is under way may have begun before the revision, and no other one can begin beside it.
    void panel.ended().then(() => {
      if (isLatest && panel.getState().active?.publishRevision !== revision) panel.read();
    });
    return () => {
      isLatest = false;
    };
  }, [panel, enabled, revision]);
  return { ...panel, ...useController(panel) };
}
