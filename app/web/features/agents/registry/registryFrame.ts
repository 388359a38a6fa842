import type { SetupForm } from '#web/features/agents/local/setupForm.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { pollWhileVisible } from '#web/shared/async/pollWhileVisible.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { createRecordReader } from '#web/shared/commands/recordReader.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { localConnectorStateOf } from '#web/shared/connector/useLocalConnectorState.ts';
import { createAccountGate } from '#web/shared/session/accountGate.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { businessDialog } from '#web/shared/ui/dialogs/businessDialog.ts';
import { showToast } from '#web/shared/ui/toasts.ts';
import { type OwnAgent, ownAgentsApi } from './ownAgents.ts';

export interface RegistryState {
  /** Absent until they have been read. */
  readonly agents?: readonly OwnAgent[] | undefined;
  /** A reading that the user waits for, unlike those by the clock. */
  readonly isReading: boolean;
  readonly readError: string;
  /** Only one operation runs at a time, and a question to the user belongs to it. */
  readonly operation?: 'asking' | 'working' | undefined;
  readonly error: string;
  readonly notice: string;
  /** The agent that something is done with on this computer, which may take minutes. */
  readonly connectingId?: BusinessId | undefined;
  /** What is waited for meanwhile. */
  readonly stage: string;
  /** Present while the user sets up an agent for this computer. */
  readonly setup?: SetupForm | undefined;
  /** Why that has failed. */
  readonly rowError?: { readonly agentId: BusinessId; readonly text: string } | undefined;
}

const initial: RegistryState = { isReading: true, readError: '', error: '', notice: '', stage: '' };

/** What an operation is given. */
export interface OperationScope {
  readonly signal: AbortSignal;
  readonly alive: () => boolean;
  /** Waits for a call. Once another account has the window the operation ends there: its next call would be made in that one's name. */
  readonly done: <T>(call: Promise<T>) => Promise<T>;
  /** The same for a call whose failure changes nothing. */
  readonly tried: (call: Promise<unknown>) => Promise<void>;
}

interface Operation {
  /** For a failure that brings no text. */
  readonly fallback: string;
  /** What the user has to agree to first, and what that does for good. */
  readonly question?: string;
  readonly finalAct?: string;
  /** Gives what is to be said in the end. */
  readonly act: (scope: OperationScope) => Promise<string | undefined>;
}

const standingOf = (agents: readonly OwnAgent[]): string =>
  payloadSignature(agents.map(({ id, agentStatus, listingState, hostedDevices }) => [id, agentStatus, listingState, hostedDevices]));

export type RegistryFrame = ReturnType<typeof createRegistryFrame>;

/** What the operations on the user's agents stand on: the list, this computer, and one operation at a time. */
export function createRegistryFrame() {
  const owner = currentUserId();
  const userId = owner ?? '';
  const isCurrent = () => owner !== null && currentUserId() === owner;
  const computer = () => localConnectorStateOf(userId);
  let isWatched = false;

  const { getState, subscribe, update, run, stop } = createControllerFrame<RegistryState>({
    initial,
    isCurrent,
    watch() {
      isWatched = true;
      const { dispose } = createAccountGate(leave, owner);
      const mayRun = () => isCurrent() && !getState().operation;
      const stopPolling = pollWhileVisible({ everyMs: 15_000, tick: readAgain, mayRun });
      return () => {
        isWatched = false;
        dispose();
        stopPolling();
      };
    },
  });
  const change = (fields: Partial<RegistryState>) => update((state) => ({ ...state, ...fields }));

  /** Another account has the window. */
  function leave() {
    stop();
    update(() => ({ ...initial, isReading: false, error: '登录账号已变化，请重新进入智能体页面。' }));
  }

  const readAgents = createRecordReader({
    read: ownAgentsApi.all,
    unread: '读取失败，请重试',
    isCurrent,
    show: ({ data, isReading = false, readError = '' }) => {
      if (isReading) return;
      const before = getState();
      // Nobody here has done anything since: what was said of an agent may have ended in another window.
      const isOutdated = data && before.agents && !before.isReading && !before.operation && standingOf(data) !== standingOf(before.agents);
      change({ isReading, readError, ...(data && { agents: data }), ...(isOutdated && { notice: '', error: '' }) });
    },
  });
  /** Reads all again without a sign. A failure stands in the state. */
  const readAgain = async () => void (await Promise.all([readAgents().catch(() => undefined), computer().refresh()]));

  const operate = ({ fallback, question, finalAct, act }: Operation) =>
    run(async (signal, alive) => {
      if (!alive()) return;
      const done: OperationScope['done'] = async (call) => {
        const result = await call;
        if (!alive()) throw new Error('登录账号已变化');
        return result;
      };
      const tried = async (call: Promise<unknown>) => void (await done(call.catch(() => undefined)));
      change({ operation: 'asking' });
      try {
        if (question && !(await done(businessDialog.confirm(question, finalAct)))) return;
        change({ operation: 'working', error: '', notice: '', rowError: undefined });
        const notice = await act({ signal, alive, done, tried });
        if (alive() && notice) change({ notice });
      } catch (failure) {
        if (alive()) change({ error: failureText(failure, fallback) });
      } finally {
        if (alive() && !isWatched && getState().operation === 'working') tellLeaver();
        change({ operation: undefined });
      }
    });

  /** The page that would say what became of the operation has been left. */
  function tellLeaver() {
    const { error, rowError, notice } = getState();
    const fault = error || rowError?.text;
    showToast(fault || notice, fault ? 'error' : 'success');
  }

  return {
    userId,
    getState,
    subscribe,
    change,
    stop,
    computer,
    readAgain,
    operate,
    async refresh() {
      if (!isCurrent()) return;
      change({ isReading: true });
      await readAgain();
    },
    /** Has this to say, in place of what was said before. */
    tell: (notice: string) => change({ error: '', notice }),
  };
}
