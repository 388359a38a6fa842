import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { expect } from 'vitest';
import { createConnector } from '#local-connector/connector.ts';
import type { Control } from '#local-connector/control.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { signIn } from '#local-service/testClient.ts';
import type * as agentFlows from '#web/shared/connector/agentFlows.ts';
import { sessionKeys } from '#web/shared/session/sessionStore.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

declare global {
  interface Window {
    /** The operations that the agents' page will offer. */
    readonly agentFlows: typeof agentFlows;
  }
}

const connectorToken = 'journey-token';

/**
 * Lin Mu at her computer:
 * - `startConnector(control)`: the connector, on a free port;
 * - `openMessages(connector)`: her window, which knows the connector from the desktop host and can run the operations on agents;
 * - `agent`: one of her agents.
 */
const codexJourney = journey
  // biome-ignore lint/correctness/noEmptyPattern: the names in the pattern are the fixtures that this one needs
  .extend('flowsScript', { scope: 'file' }, async ({}) => {
    const lib = { entry: 'app/web/shared/connector/agentFlows.ts', name: 'agentFlows', formats: ['iife' as const] };
    const [bundle] = [await build({ configFile: false, logLevel: 'warn', build: { write: false, lib } })].flat();
    if (!bundle || !('output' in bundle)) throw new Error('Nothing was built');
    return bundle.output[0].code;
  })
  // biome-ignore lint/correctness/noEmptyPattern: the names in the pattern are the fixtures that this one needs
  .extend('startConnector', ({}, { onCleanup }) => async (control: Partial<Control>) => {
    const settings = { authToken: connectorToken, shutdownToken: '', codexExecutable: '', systemProxy: 'DIRECT', exit: () => undefined };
    const server = createConnector({ ...settings, control: { stepMs: 100, ...control } });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    onCleanup(() => {
      server.closeAllConnections();
      server.close();
    });
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  })
  .extend('linMu', ({ service }) => signIn(service, demoUsers.linMu))
  .extend('agent', async ({ linMu }) => {
    const { data } = await linMu('GET aiagent/agent/page?pageSize=100');
    const [agent] = (data as { list: { id: bigint }[] }).list;
    return { ...agent, id: String(agent?.id) };
  })
  .extend('openMessages', ({ openWindow, linMu, flowsScript }) => async (connector: string): Promise<Page> => {
    const page = await openWindow('/login');
    await page.evaluate(
      ([keys, { accessToken, refreshToken }, userId]) => {
        localStorage.setItem(keys.accessToken, accessToken);
        localStorage.setItem(keys.refreshToken, refreshToken);
        localStorage.setItem(keys.userId, userId);
      },
      [sessionKeys, { accessToken: linMu.accessToken, refreshToken: linMu.refreshToken }, String(demoUsers.linMu.id)] as const,
    );
    await page.goto('/messages');
    await page.addScriptTag({ content: flowsScript });
    await page.evaluate(
      ([baseUrl, authToken]) => {
        const getConnectorInfo = async () => ({ ok: true, baseUrl, authToken });
        Object.assign(window, { telvaroDesktop: { getConnectorInfo } });
      },
      [connector, connectorToken] as const,
    );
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
  const state = await fetch(`${connector}/local/state?userId=${demoUsers.linMu.id}`, { headers: { 'X-Connector-Token': connectorToken } });
  expect(await state.json()).toMatchObject({
    localSessions: [{ agentId: agent.id }],
    hostedSessions: [{ agentId: agent.id, allowCommercial: false }],
  });
});

codexJourney(
  'a model is tested after the proxy in its way has been left out',
  async ({ startConnector, openMessages, agent, allowError }) => {
    allowError(/502 \(Bad Gateway\).*\/local\/test/);
    const connector = await startConnector({});
    await fetch(`${connector}/network/save`, {
      method: 'POST',
      headers: { 'X-Connector-Token': connectorToken },
      body: JSON.stringify({ mode: 'manual', proxyUrl: 'http://linmu:secret@127.0.0.1:9' }),
    });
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
