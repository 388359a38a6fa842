import type { Clock } from './clock.ts';
import type { Fields } from './fields.ts';
import type { Realtime } from './realtime.ts';
import type { Sessions } from './sessions.ts';
import type { ActiveFault, Fault, Match, SeenRequest } from './traffic.ts';
import type { User } from './users.ts';

/** One business family: what it answers, what it holds, and what tests can make happen in it. */
export interface Family {
  readonly endpoints: Endpoints;
  readonly state?: object;
  readonly control?: object;
  /** Ends what would outlive the service. */
  readonly stop?: () => void;
}

/**
 * "GET user/profile" → what gives the answer's data. A path without a leading slash lies under the service's base;
 * ":name" is a part that `path` reads. A write with a request id takes effect once.
 */
export type Endpoints = Readonly<Record<`${Method} ${string}`, Endpoint>>;
export type Endpoint = Answer<Call> | OpenEndpoint | KeyedEndpoint | ReceiptEndpoint;

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
type Answer<Asked> = (call: Asked) => unknown;

interface OpenEndpoint {
  readonly open: true;
  readonly answer: Answer<OpenCall>;
}

interface KeyedEndpoint {
  readonly requestId: string;
  readonly answer: Answer<Call>;
}

interface ReceiptEndpoint {
  readonly repeatedIn: string;
  readonly answer: Answer<Call>;
}

/** What an endpoint knows of its request. */
export interface Call extends OpenCall {
  readonly user: User;
}

export interface OpenCall {
  /** Who asks; null without a sign-in, which only an endpoint for `anyone` sees. */
  readonly user: User | null;
  readonly accessToken: string;
  /** What a write is known by; empty when the client sent none. */
  readonly requestId: string;
  readonly path: Fields;
  readonly query: Fields;
  readonly body: Fields;
  readonly headers: Headers;
}

/** An endpoint that needs no sign-in. */
export const anyone = (answer: Answer<OpenCall>): OpenEndpoint => ({ open: true, answer });

/** A write whose request id stands in this field of the body, not in `X-Request-Id`. */
export const once = (requestId: string, answer: Answer<Call>): KeyedEndpoint => ({ requestId, answer });

/** A write whose answer says in this field whether it only repeats that of an earlier request. */
export const receipt = (repeatedIn: string, answer: Answer<Call>): ReceiptEndpoint => ({ repeatedIn, answer });

/** What the core gives to every family. */
export interface Core {
  readonly users: Map<bigint, User>;
  readonly sessions: Sessions;
  readonly clock: Clock;
  readonly control: CoreControl;
  /** An id that a number cannot hold exactly, as most ids of the platform are. */
  newId(): bigint;
  /** Tells all windows of a user that something changed. */
  publish: Realtime['publish'];
  /** What people and machines outside do. It happens by itself in a demo only; tests have a control call for it. */
  inDemo(afterMs: number, act: () => void): void;
  /**
   * Lets something have happened at that time, before the service was there to be used. It goes through the same functions
   * as what happens today, and what it left open stays open: nobody outside acts on it.
   */
  inHistory<Result>(at: number, act: () => Result): Result;
  /** Another family of the same service. */
  family<Part extends Family>(open: (core: Core) => Part): Part;
}

export interface CoreControl {
  /** Strikes the next request that matches. */
  next(match: Match, fault: Fault): ActiveFault;
  requests(match?: Match): SeenRequest[];
  moveClock(ms: number): void;
  /** What the service would do by itself in a moment waits for the next `moveClock`, so that one can look at it before. */
  holdClock(): void;
  /** Moves on to the next nine o'clock in Beijing: what happens today then stays today, at whatever hour a test runs. */
  moveToMorning(): void;
  expireAccessTokens(userId: bigint): void;
  revokeRefreshTokens(userId: bigint): void;
  openSockets(userId: bigint): number;
  closeSockets(userId: bigint, code: number): void;
  /** Sends a frame exactly as given, a malformed one too. */
  sendFrame(userId: bigint, frame: object): void;
}
