import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { signIn } from '#local-service/testClient.ts';
import type { Connector } from './connector.ts';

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
  const call = await signIn(service, demoUsers.linMu);
  const { data } = await call('GET aiagent/agent/page?pageSize=100');
  const [agent] = (data as { list: { id: bigint }[] }).list;
  await call(`PUT aiagent/agent/${agent?.id}`, { ...agent, declaredAuthMode: 'api_key' });
  const card = await openAgentCard(page);
  await card.getByRole('button', { name: '连接本机' }).click();
  const dialog = page.getByRole('dialog', { name: '登录 Codex' });
  await dialog.waitFor();
  await look?.(page, 'codex-sign-in');
  await dialog.getByLabel('OpenAI API Key').fill('sk-journey-0123456789');
  await dialog.getByLabel('OpenAI API Key').press('Enter');

  await card.getByText('本机已连接 · App 可控').waitFor();
  expect(await dialog.count()).toBe(0);
  const agentId = String(agent?.id);
  expect(await connector.call(`/local/state?userId=${userId}`)).toMatchObject({
    localSessions: [{ agentId }],
    hostedSessions: [{ agentId, allowCommercial: false }],
  });
}

/** A dead proxy is in the way: the test succeeds once the dialog has left it out. */
export async function testPastDeadProxy({ page, connector, look }: Scene): Promise<void> {
  await connector.call('/network/save', { mode: 'manual', proxyUrl: 'http://linmu:secret@127.0.0.1:9' });
  const card = await openAgentCard(page);
  await card.getByRole('button', { name: '连接本机' }).click();
  await card.getByText('更多').click();
  await card.getByRole('button', { name: '测试模型' }).click();
  const dialog = page.getByRole('dialog', { name: 'Codex 连接诊断' });
  await dialog.getByText('代理没有响应').waitFor();
  expect(await dialog.getByLabel('本机代理地址').inputValue()).toBe('http://***@127.0.0.1:9');
  expect(await dialog.textContent()).not.toContain('secret');
  await look?.(page, 'codex-network');
  await dialog.getByLabel('连接方式').selectOption('直接连接');
  await dialog.getByRole('button', { name: '保存并重试连接' }).click();

  await page.getByText(/^模型连通性测试通过（gpt-5-codex，/).waitFor();
}

/** Where the agent is connected and tested. */
async function openAgentCard(page: Page) {
  await page.goto(new URL('/agents?view=mine&source=local', page.url()).href);
  return page.getByRole('article').filter({ has: page.getByRole('heading', { name: '小助手' }) });
}
