import type { Clock } from './clock.ts';

/** A request as the service saw it. */
export interface SeenRequest {
  readonly method: string;
  readonly path: string;
  readonly query: Readonly<Record<string, string>>;
  readonly headers: Readonly<Record<string, string>>;
  readonly userId?: bigint;
  body: Readonly<Record<string, unknown>>;
  /** The envelope code, or the HTTP status of an answer without envelope. */
  code?: number;
}

/** Which requests are meant; a text is how their path ends. */
export interface Match {
  readonly method?: string;
  readonly path?: string | RegExp;
}

/** What happens to a request, in this order; between the request and the answer the service does its work. */
export interface Fault {
  /** How many requests it strikes; one when not given. */
  readonly times?: number;
  readonly hold?: 'request' | 'answer';
  readonly delay?: number;
  readonly lose?: 'request' | 'answer';
  /** What a proxy answers in place of what is lost, with a success status. Without it the connection breaks. */
  readonly says?: string;
  readonly status?: number;
  readonly code?: number;
  readonly msg?: string;
}

export interface ActiveFault {
  /** The first request that it struck has come. */
  readonly struck: Promise<SeenRequest>;
  /** Ends the fault: held requests go on, and no further one is struck. */
  release(): void;
}

const longestLog = 10_000;

export type Traffic = ReturnType<typeof createTraffic>;

/** The log of all requests, and the faults that wait for the next ones. */
export function createTraffic(clock: Clock) {
  const log: SeenRequest[] = [];
  const waiting = new Set<ReturnType<typeof waitingFault>>();

  return {
    requests: (match: Match = {}) => log.filter((request) => matches(match, request)),

    next(match: Match, fault: Fault): ActiveFault {
      const entry = waitingFault(match, fault);
      waiting.add(entry);
      const release = () => {
        waiting.delete(entry);
        entry.released.resolve();
      };
      return { struck: entry.struck.promise, release };
    },

    /** Notes a request. One that a fault strikes is given that fault, as soon as it may go on. */
    async meet(request: SeenRequest): Promise<Fault & { readonly answerMayGo?: Promise<void> }> {
      log.push(request);
      if (log.length > longestLog) log.shift();

      const entry = [...waiting].find(({ match }) => matches(match, request));
      if (!entry) return {};
      entry.left -= 1;
      if (entry.left === 0) waiting.delete(entry);
      entry.struck.resolve(request);

      const { fault, released } = entry;
      if (fault.hold === 'request') await released.promise;
      if (fault.delay) await clock.wait(fault.delay);
      return { ...fault, answerMayGo: fault.hold === 'answer' ? released.promise : undefined };
    },
  };
}

const waitingFault = (match: Match, fault: Fault) => ({
  match,
  fault,
  left: fault.times ?? 1,
  struck: deferred<SeenRequest>(),
  released: deferred<void>(),
});

const matches = ({ method, path = '' }: Match, request: SeenRequest) =>
  (!method || method === request.method) && (path instanceof RegExp ? path.test(request.path) : request.path.endsWith(path));

function deferred<T>() {
  let resolve: (value: T) => void = () => {};
  const promise = new Promise<T>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}
