import { demoUsers } from '#local-service/demoUsers.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { connectWithApiKey, testPastDeadProxy } from './harness/codexStories.ts';
import { type Connector, connectorJourney } from './harness/connector.ts';

/** Lin Mu at her computer: `openMessages(connector)` opens her window. */
const codexJourney = connectorJourney.extend('openMessages', ({ openProfile }) => async (connector: Connector) => {
  const page = await openProfile(demoUsers.linMu).openWindow('about:blank');
  await connector.showTo(page);
  await page.goto('/messages');
  return page;
});

codexJourney('an agent is connected after Codex has been signed in with an API key', async ({ service, startConnector, openMessages }) => {
  const connector = await startConnector({ codexMode: null });
  await connectWithApiKey({ service, connector, page: await openMessages(connector), look: checkScreen });
});

codexJourney(
  'a model is tested after the proxy in its way has been left out',
  async ({ service, startConnector, openMessages, allowError }) => {
    allowError(/502 \(Bad Gateway\).*\/local\/test/);
    const connector = await startConnector();
    await testPastDeadProxy({ service, connector, page: await openMessages(connector), look: checkScreen });
  },
);
