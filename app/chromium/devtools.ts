/** Speaks the DevTools protocol over the two pipes that Chromium opens for the program that started it. */
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';

export interface DevTools {
  readonly send: CDPSession['send'];
  /** Gives what ends the listening. */
  on<Name extends keyof DevToolsEvents>(name: Name, listener: (event: DevToolsEvents[Name]) => void): () => void;
}

export interface DevToolsPipe extends DevTools {
  /** The same for a page that is attached to. */
  session(id: string): DevTools;
}

/** What the window listens to, with what it reads of it. */
export interface DevToolsEvents {
  'Fetch.requestPaused': {
    requestId: string;
    frameId: string;
    request: { url: string };
    /** Both are absent until the answer has come. */
    responseStatusCode?: number;
    responseHeaders?: readonly { name: string; value: string }[];
  };
  'Inspector.targetCrashed': object;
  'Log.entryAdded': { entry: { level: string; text: string } };
  'Page.loadEventFired': object;
  'Page.windowOpen': { url: string };
  'Runtime.bindingCalled': { name: string; payload: string; executionContextId: number };
  'Runtime.consoleAPICalled': { type: string; args: readonly { value?: unknown; description?: string }[] };
  'Runtime.exceptionThrown': { exceptionDetails: { text: string; exception?: { description?: string } } };
  'Runtime.executionContextCreated': { context: { id: number; origin: string; auxData: { isDefault: boolean; frameId: string } } };
  'Runtime.executionContextDestroyed': { executionContextId: number };
  'Runtime.executionContextsCleared': object;
  'Target.attachedToTarget': { sessionId: string; targetInfo: { targetId: string } };
}

export function openDevTools(output: Writable, input: Readable): DevToolsPipe {
  const events = new EventEmitter();
  const answers = new EventEmitter();
  let sent = 0;
  let rest = '';

  const receive = (message: string) => {
    const { id, result, error, method, params, sessionId } = JSON.parse(message);
    if (id) answers.emit(String(id), error, result);
    else events.emit(eventKey(method, sessionId), params);
  };
  input.setEncoding('utf8');
  input.on('data', (chunk: string) => {
    const [first = '', ...more] = chunk.split('\0');
    rest += first;
    for (const next of more) {
      receive(rest);
      rest = next;
    }
  });
  // Chromium is gone, and with it every page: whoever still waits for an answer has nothing left to do.
  output.on('error', () => {});

  const session = (sessionId?: string): DevTools => ({
    send: (method, params) =>
      new Promise((resolve, reject) => {
        sent += 1;
        answers.once(String(sent), (error, result) => (error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result)));
        output.write(`${JSON.stringify({ id: sent, method, params, sessionId })}\0`);
      }),
    on(name, listener) {
      const key = eventKey(name, sessionId);
      events.on(key, listener);
      return () => void events.off(key, listener);
    },
  });
  return { ...session(), session };
}

const eventKey = (method: string, sessionId = '') => `${sessionId} ${method}`;
