import type { Page } from 'playwright-core';
import { build } from 'vite';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import type * as agentFlows from '#web/shared/connector/agentFlows.ts';
import type { Connector } from './connector.ts';

declare global {
  interface Window {
    /** The operations that the agents' page will offer. */
    readonly agentFlows: typeof agentFlows;
  }
}

/** Lin Mu's window, and the connector that it knows. */
interface Scene {
  readonly service: LocalService;
  readonly page: Page;
  readonly connector: Pick<Connector, 'call'>;
  /** Looks at the dialog while it is open. */
  readonly look?: (page: Page, name: string) => Promise<void>;
}

const userId = String(demoUsers.linMu.id);

/** Codex is signed out: an API key, entered in the dialog, completes the connection. */
export async function connectWithApiKey({ service, page, connector, look }: Scene): Promise<void> {
  const agent = await findAgent(service);
  await offerAgentFlows(page);
  const connection = page.evaluate(
    ([own, user]) => window.agentFlows.connectLocalAgent(own, user, new AbortController().signal, () => undefined),
    [{ ...agent, declaredAuthMode: 'api_key' }, userId] as const,
  );
  const dialog = page.getByRole('dialog', { name: '登录 Codex' });
  await dialog.waitFor();
  await look?.(page, 'codex-sign-in');
  await dialog.getByLabel('OpenAI API Key').fill('sk-journey-0123456789');
  await dialog.getByLabel('OpenAI API Key').press('Enter');

  expect(await connection).toMatchObject({ model: 'gpt-5-codex', remoteReady: true, remoteError: '' });
  expect(await dialog.count()).toBe(0);
  expect(await connector.call(`/local/state?userId=${userId}`)).toMatchObject({
    localSessions: [{ agentId: agent.id }],
    hostedSessions: [{ agentId: agent.id, allowCommercial: false }],
  });
}

/** A dead proxy is in the way: the test succeeds once the dialog has left it out. */
export async function testPastDeadProxy({ service, page, connector, look }: Scene): Promise<void> {
  const agent = await findAgent(service);
  await connector.call('/network/save', { mode: 'manual', proxyUrl: 'http://linmu:secret@127.0.0.1:9' });
  await offerAgentFlows(page);
  const test = page.evaluate(([own, user]) => window.agentFlows.testLocalModel(own, user, new AbortController().signal, () => undefined), [
    agent,
    userId,
  ] as const);
  const dialog = page.getByRole('dialog', { name: 'Codex 连接诊断' });
  await dialog.getByText('代理没有响应').waitFor();
  expect(await dialog.getByLabel('本机代理地址').inputValue()).toBe('http://***@127.0.0.1:9');
  expect(await dialog.textContent()).not.toContain('secret');
  await look?.(page, 'codex-network');
  await dialog.getByLabel('连接方式').selectOption('直接连接');
  await dialog.getByRole('button', { name: '保存并重试连接' }).click();

  expect(await test).toMatchObject({ model: 'gpt-5-codex' });
}

async function findAgent(service: LocalService) {
  const { data } = await (await signIn(service, demoUsers.linMu))('GET aiagent/agent/page?pageSize=100');
  const [agent] = (data as { list: { id: bigint }[] }).list;
  return { ...agent, id: String(agent?.id) };
}

async function offerAgentFlows(page: Page): Promise<void> {
  const lib = { entry: 'app/web/shared/connector/agentFlows.ts', name: 'agentFlows', formats: ['iife' as const] };
  const [bundle] = [await build({ configFile: false, logLevel: 'warn', build: { write: false, lib } })].flat();
  if (!bundle || !('output' in bundle)) throw new Error('Nothing was built');
  // Unlike a script tag, this passes the page's security policy.
  await page.evaluate(bundle.output[0].code);
}
