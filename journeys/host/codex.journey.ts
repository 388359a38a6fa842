import { symlink } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { connectWithApiKey, testPastDeadProxy } from '../harness/codexStories.ts';
import { connectorCall } from '../harness/connector.ts';
import { hostJourney } from './startHost.ts';

/** Lin Mu's client with its own connector, which runs this Codex. */
const codexJourney = hostJourney.extend('openClient', ({ openSignedIn, userData }) => async (codex: string) => {
  const client = await openSignedIn({ CODEX_EXECUTABLE: codex, CODEX_HOME: userData });
  return { ...client, connector: { call: connectorCall(await findConnector(client.page)) } };
});

async function findConnector(page: Page) {
  await page.getByText('连接器在线 · Codex').waitFor();
  const info = await page.evaluate(() => window.telvaroDesktop?.getConnectorInfo());
  if (!info?.ok) throw new Error('The client knows no connector');
  return info;
}

codexJourney('the client connects an agent after Codex has been signed in with an API key', async ({ openClient, userData }) => {
  const installed = join(userData, 'codex.exe');
  await symlink(resolve('local-connector/testCodex.mjs'), installed);
  await connectWithApiKey(await openClient(installed));
});

codexJourney('the client tests a model after the proxy in its way has been left out', async ({ openClient, dist }) =>
  testPastDeadProxy(await openClient(join(dist, 'codex/codex.exe'))),
);
