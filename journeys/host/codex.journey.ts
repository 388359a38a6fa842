import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { connectWithApiKey, testPastDeadProxy } from '../harness/codexStories.ts';
import { connectorCall } from '../harness/connector.ts';
import { hostJourney } from './startHost.ts';

/** Lin Mu's client with its own connector, which begins as `control` says. */
const codexJourney = hostJourney.extend('openClient', ({ openSignedIn, dist }) => async (control: object) => {
  const client = await openSignedIn({
    CODEX_EXECUTABLE: join(dist, 'codex/codex.exe'),
    TELVARO_CONNECTOR_CONTROL: JSON.stringify({ stepMs: 100, ...control }),
  });
  return { ...client, connector: { call: connectorCall(await findConnector(client.page)) } };
});

async function findConnector(page: Page) {
  await page.getByText('连接器在线 · Codex').waitFor();
  const info = await page.evaluate(() => window.telvaroDesktop?.getConnectorInfo());
  if (!info?.ok) throw new Error('The client knows no connector');
  return info;
}

codexJourney('the client connects an agent after Codex has been signed in with an API key', async ({ openClient }) =>
  connectWithApiKey(await openClient({ codexMode: null })),
);

codexJourney('the client tests a model after the proxy in its way has been left out', async ({ openClient }) =>
  testPastDeadProxy(await openClient({})),
);
