import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { signIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { type Connector, connectorJourney } from './harness/connector.ts';

const { linMu, chenYu } = demoUsers;

/** Lin Mu's browser: `callAgent(connector)` is about to have 小助手 do something for her in the conversation with Chen Yu. */
const agentJourney = connectorJourney
  .extend('profile', ({ openProfile }) => openProfile(linMu))
  .extend('callAgent', ({ service, profile }) => async (connector: Connector) => {
    const { data } = await (await signIn(service, linMu))('GET aiagent/agent/page?pageSize=100');
    const [agent] = (data as { list: { id: bigint }[] }).list;
    const page = await profile.openWindow('about:blank');
    await connector.showTo(page);
    await page.goto(`/messages?agentId=${agent?.id}`);
    await page.getByLabel('选择智能体调用会话', { exact: true }).selectOption('陈屿 · 联系人');
    return page;
  });

agentJourney(
  'an agent answers in private, and the others read only what is forwarded',
  async ({ callAgent, startConnector, openProfile }) => {
    const page = await callAgent(await startConnector());
    await page.getByLabel('消息内容').fill('@小助手 列出缺少单位的尺寸');
    await page.keyboard.press('Enter');
    const messages = page.getByRole('log');
    await messages.getByText('指令已读完').waitFor();
    // The agent is no longer chosen: what is typed now would be for Chen Yu.
    await page.keyboard.press('1');
    expect(await page.getByLabel('消息内容').inputValue()).toBe('');
    await messages.getByRole('button', { name: '转发', exact: true }).last().click();
    await page.getByText('已转发到当前会话').waitFor();

    const chenYus = await openProfile(chenYu).openWindow('/messages');
    await chenYus.getByRole('button', { name: /^林沐/ }).click();
    await chenYus.getByRole('log').getByText('指令已读完').waitFor();
    expect(await chenYus.getByRole('log').getByText('@小助手').count()).toBe(0);
  },
);

agentJourney('an agent that is called, and what it did before, look right and work by keyboard', async ({ callAgent, startConnector }) => {
  const page = await callAgent(await startConnector());
  await page.getByRole('log').getByText('样稿核对.md').waitFor();
  await page.getByRole('button', { name: '收起会话详情' }).click();
  await checkScreen(page, 'private-run');

  await page.setViewportSize({ width: 400, height: 500 });
  const sendButton = await page.getByRole('button', { name: '发送', exact: true }).boundingBox();
  expect((sendButton?.y ?? 0) + (sendButton?.height ?? 0)).toBeLessThan(500);
});

agentJourney(
  'an instruction outlives the window that was closed while the agent worked',
  async ({ callAgent, startConnector, profile }) => {
    const page = await callAgent(await startConnector({ stepMs: 60_000 }));
    await page.getByLabel('消息内容').fill('@小助手 整理第二批的标题');
    await page.keyboard.press('Enter');
    await page.getByRole('log').getByText('正在读取指令').waitFor();
    await page.close();

    const next = await profile.openWindow('/messages');
    await next.getByRole('button', { name: /^陈屿/ }).click();
    await next.getByRole('log').getByText('整理第二批的标题').waitFor();
    await next.getByRole('log').getByText('本机执行连接意外中断，请重试。').waitFor();
  },
);

agentJourney(
  'whoever signs out while their agent works leaves nothing of it behind, and finds it when they are back',
  async ({ callAgent, startConnector, service, allowError }) => {
    // What was being read as they left.
    allowError(/401/);
    const page = await callAgent(await startConnector({ stepMs: 60_000 }));
    await page.getByLabel('消息内容').fill('@小助手 底价不低于五千');
    await page.keyboard.press('Enter');
    await page.getByRole('log').getByText('正在读取指令').waitFor();
    const stored = () => page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
    await expect.poll(stored).toContain('底价不低于五千');
    await page.getByRole('button', { name: '个人中心' }).first().click();
    await page.getByRole('button', { name: '退出账号' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: '退出账号' }).click();
    await page.getByRole('button', { name: '登录工作台' }).waitFor();
    expect(await stored()).not.toContain('底价不低于五千');

    const ask = await signIn(service, linMu);
    const chat = service.control.im.direct(linMu.id, chenYu.id);
    const instructions = async () => {
      const { data } = await ask(`GET aiagent/private-run/page?conversationId=${chat}`);
      return (data as { list: { instruction: string }[] }).list.map(({ instruction }) => instruction);
    };
    await expect.poll(instructions).toContain('底价不低于五千');
  },
);

agentJourney('a Chinese document that an agent made is read page by page', async ({ service, profile }) => {
  const call = await signIn(service, linMu);
  const { data: agents } = await call('GET aiagent/agent/page?pageSize=100');
  const run = {
    requestId: 'run-1',
    agentId: String((agents as { list: { id: bigint }[] }).list[0]?.id),
    conversationId: service.control.im.direct(linMu.id, chenYu.id),
    instruction: '做一份报告',
    status: 'completed',
    reply: '做好了',
  };
  const { data: recorded } = await call('POST aiagent/private-run/record-local', run);
  const form = new FormData();
  form.set('file', new File([pdfOf(['样稿核对', '结论'])], '报告.pdf'));
  await call(`POST aiagent/private-run/${(recorded as { id: bigint }).id}/local-artifact`, form);

  const page = await profile.openWindow('/messages');
  await page.getByRole('button', { name: /^陈屿/ }).click();
  await page.getByRole('button', { name: '预览 报告.pdf' }).click();
  const inkOn = (name: string) =>
    page.getByRole('img', { name }).evaluate((canvas) => {
      const { data } = (canvas as HTMLCanvasElement).getContext('2d')?.getImageData(0, 0, 900, 300) ?? { data: [] };
      return data.filter((value, at) => at % 4 === 0 && value < 128).length;
    });
  const four = await inkOn('PDF第1页');
  await page.getByRole('button', { name: '下一页' }).click();
  const two = await inkOn('PDF第2页');
  expect([two > 0, four > two]).toEqual([true, true]);
});

/** A document that names its Chinese font and the table of its characters, and brings neither. */
function pdfOf(pages: readonly string[]): string {
  const font = '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [4 0 R] >>';
  const glyphs =
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> >>';
  const contents = pages.map((text) => {
    const codes = Array.from(text, (character) => character.charCodeAt(0).toString(16).padStart(4, '0')).join('');
    const drawing = `BT /F1 40 Tf 60 700 Td <${codes}> Tj ET`;
    return `<< /Length ${drawing.length} >> stream\n${drawing}\nendstream`;
  });
  const sheets = pages.map(
    (_, at) => `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 600 800] /Contents ${5 + at} 0 R /Resources << /Font << /F1 3 0 R >> >> >>`,
  );
  const kids = pages.map((_, at) => `${5 + pages.length + at} 0 R`).join(' ');
  const tree = `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`;
  const objects = ['<< /Type /Catalog /Pages 2 0 R >>', tree, font, glyphs, ...contents, ...sheets];
  return `%PDF-1.4\n${objects.map((object, at) => `${at + 1} 0 obj ${object} endobj\n`).join('')}trailer << /Root 1 0 R >>\n%%EOF`;
}
