import type { Page } from 'playwright-core';
import { build } from 'vite';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { signIn } from '#local-service/testClient.ts';
import type * as agentFlows from '#web/shared/connector/agentFlows.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { type Connector, connectorJourney } from './harness/connector.ts';

declare global {
  interface Window {
    /** The operations that the agents' page will offer. */
    readonly agentFlows: typeof agentFlows;
  }
}

/**
 * Lin Mu at her computer:
 * - `openMessages(connector)`: her window, which can run the operations on agents;
 * - `agent`: one of her agents.
 */
const codexJourney = connectorJourney
  // biome-ignore lint/correctness/noEmptyPattern: the names in the pattern are the fixtures that this one needs
  .extend('flowsScript', { scope: 'file' }, async ({}) => {
    const lib = { entry: 'app/web/shared/connector/agentFlows.ts', name: 'agentFlows', formats: ['iife' as const] };
    const [bundle] = [await build({ configFile: false, logLevel: 'warn', build: { write: false, lib } })].flat();
    if (!bundle || !('output' in bundle)) throw new Error('Nothing was built');
    return bundle.output[0].code;
  })
  .extend('agent', async ({ service }) => {
    const { data } = await (await signIn(service, demoUsers.linMu))('GET aiagent/agent/page?pageSize=100');
    const [agent] = (data as { list: { id: bigint }[] }).list;
    return { ...agent, id: String(agent?.id) };
  })
  .extend('openMessages', ({ openProfile, flowsScript }) => async (connector: Connector): Promise<Page> => {
    const page = await openProfile(demoUsers.linMu).openWindow('about:blank');
    await connector.showTo(page);
    await page.goto('/messages');
    await page.addScriptTag({ content: flowsScript });
    return page;
  });

codexJourney('an agent is connected after Codex has been signed in with an API key', async ({ startConnector, openMessages, agent }) => {
  const connector = await startConnector({ codexMode: null });
  const page = await openMessages(connector);
  const connection = page.evaluate(
    ([own, userId]) => window.agentFlows.connectLocalAgent(own, userId, new AbortController().signal, () => undefined),
    [{ ...agent, declaredAuthMode: 'api_key' }, String(demoUsers.linMu.id)] as const,
  );
  const dialog = page.getByRole('dialog', { name: '登录 Codex' });
  await dialog.waitFor();
  await checkScreen(page, 'codex-sign-in');
  await dialog.getByLabel('OpenAI API Key').fill('sk-journey-0123456789');
  await dialog.getByLabel('OpenAI API Key').press('Enter');

  expect(await connection).toMatchObject({ model: 'gpt-5-codex', remoteReady: true, remoteError: '' });
  expect(await dialog.count()).toBe(0);
  expect(await connector.call(`/local/state?userId=${demoUsers.linMu.id}`)).toMatchObject({
    localSessions: [{ agentId: agent.id }],
    hostedSessions: [{ agentId: agent.id, allowCommercial: false }],
  });
});

codexJourney(
  'a model is tested after the proxy in its way has been left out',
  async ({ startConnector, openMessages, agent, allowError }) => {
    allowError(/502 \(Bad Gateway\).*\/local\/test/);
    const connector = await startConnector({});
    await connector.call('/network/save', { mode: 'manual', proxyUrl: 'http://linmu:secret@127.0.0.1:9' });
    const page = await openMessages(connector);
    const test = page.evaluate(
      ([own, userId]) => window.agentFlows.testLocalModel(own, userId, new AbortController().signal, () => undefined),
      [agent, String(demoUsers.linMu.id)] as const,
    );
    const dialog = page.getByRole('dialog', { name: 'Codex 连接诊断' });
    await dialog.getByText('代理没有响应').waitFor();
    expect(await dialog.getByLabel('本机代理地址').inputValue()).toBe('http://***@127.0.0.1:9');
    expect(await dialog.textContent()).not.toContain('secret');
    await checkScreen(page, 'codex-network');
    await dialog.getByLabel('连接方式').selectOption('直接连接');
    await dialog.getByRole('button', { name: '保存并重试连接' }).click();

    expect(await test).toMatchObject({ model: 'gpt-5-codex' });
  },
);
