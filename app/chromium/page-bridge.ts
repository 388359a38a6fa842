/** The host's end of the bridge: takes the page's calls with their sender, and brings answers and messages to the page. */
import type { DevTools } from './devtools.ts';
import { callName, type PageAnswer, type PageCall, receiveName } from './page-script.ts';

export interface PageSender {
  readonly isMainFrame: boolean;
  readonly url: string;
}

/** Gives what sends a message to the page. */
export async function connectPage(
  page: DevTools,
  mainFrame: string,
  script: Promise<string>,
  answer: (sender: PageSender, call: PageCall) => Promise<PageAnswer>,
): Promise<(channel: string, message: unknown) => void> {
  /** Every document has a context of its own, and a call names the one it comes from. */
  const senders = new Map<number, PageSender>();
  const deliver = (executionContextId: number, key: string, content: unknown) => {
    const functionDeclaration = `(key, content) => globalThis.${receiveName}?.(key, content)`;
    const values = [{ value: key }, { value: JSON.stringify(content) }];
    // A document that has gone meanwhile needs no answer.
    page.send('Runtime.callFunctionOn', { executionContextId, functionDeclaration, arguments: values }).catch(() => {});
  };

  page.on('Runtime.executionContextCreated', ({ context: { id, origin, auxData } }) => {
    if (auxData.isDefault) senders.set(id, { isMainFrame: auxData.frameId === mainFrame, url: origin });
  });
  page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => senders.delete(executionContextId));
  page.on('Runtime.executionContextsCleared', () => senders.clear());
  page.on('Runtime.bindingCalled', async ({ name, payload, executionContextId }) => {
    const sender = senders.get(executionContextId);
    if (name !== callName || !sender) return;
    const call: PageCall = JSON.parse(payload);
    deliver(executionContextId, call.id, await answer(sender, call));
  });
  await Promise.all([
    page.send('Runtime.enable'),
    page.send('Runtime.addBinding', { name: callName }),
    script.then((source) => page.send('Page.addScriptToEvaluateOnNewDocument', { source })),
  ]);
  return (channel, message) => {
    for (const [id, { isMainFrame }] of senders) if (isMainFrame) deliver(id, channel, message);
  };
}
