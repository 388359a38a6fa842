/*
 * Carries a quarrel over one delivery from its rejection through evidence, a ruling and the
 * refund, and then finishes the task's last node so that its escrow is emptied. Publisher and
 * provider each have a window, and most results are checked in both. service.control plays the
 * arbiter, the payment channel and the passing of time. Amounts are followed twice: as texts on
 * the pages, in yuan, and in the service's books, in hundredths of a yuan as bigint. The steps of
 * the dispute must keep their order, as each standing is awaited before the next is brought about.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { demoTasks } from '#local-service/families/tasks/demo/stories.ts';
import { journey } from './harness/journey.ts';
import { comeBackTo, confirm, figuresOf, followNotice, openTaskGroup, press } from './harness/people.ts';

const { linMu, chenYu } = demoUsers;
const node = '英文稿与术语表';
/**
 * In milliseconds: 24 × 3,600,000 is 86,400,000.
 */
const day = 24 * 3_600_000;

journey(
  'two sides disagree about a delivery, and the platform divides its money between them',
  async ({ service, openProfile, allowError }) => {
    const { disputes, payments } = service.control;
    const publisher = await openProfile(linMu).openWindow();
    const provider = await openProfile(chenYu).openWindow();
    const both = [publisher, provider];
    const before = await figuresOf(provider);

    // She returns what he has delivered.
    await followNotice(publisher, `陈屿提交了「${node}」的交付 V2`, '查看任务');
    // The delivery V2 and its notice come from the demo data; nothing in this journey submits
    // them.
    await publisher.getByRole('link', { name: '验收本次提交' }).click();
    await press(publisher, '退回返工');
    // The same words have to come back in the notice that the provider follows next, so a change
    // here must be made there too.
    await publisher.getByRole('textbox', { name: '验收原因' }).fill('收纳盒的译名前后不一致。');
    await press(publisher, '提交验收决定');
    await confirm(publisher);
    await publisher.getByText('验收意见已确认，负责人可按本次意见重新提交新版本。').waitFor();

    // He does not agree.
    await followNotice(provider, `林沐退回了「${node}」的交付：收纳盒的译名前后不一致。`, '查看任务');
    await provider.getByRole('tab', { name: '节点拆分情况' }).click();
    await provider.getByRole('link', { name: '发起节点争议' }).click();
    await provider.getByLabel('争议原因').fill('译名按双方确认过的第三版术语表，与约定相符。');
    await press(provider, '发起争议并冻结证据');
    await provider.getByRole('heading', { name: '节点争议与冻结证据' }).waitFor();
    for (const page of both) {
      await followNotice(page, '¥1,800 已冻结，请双方在 2 天内补充证据', '查看争议');
      await page.getByText('证据收集中').first().waitFor();
      await page.getByText('¥1,800 冻结').first().waitFor();
    }
    await addEvidence(provider, 'https://files.example.com/terms-v3.xlsx', '双方确认过的第三版术语表');
    await addEvidence(publisher, 'https://files.example.com/check.pdf', '抽检 60 条，译名不一致 9 条');
    // The provider's page is brought up again before it is asked for evidence that the other side
    // has added since.
    await comeBackTo(provider);
    await provider.getByRole('region', { name: '证据清单' }).getByText('抽检 60 条，译名不一致 9 条').waitFor();

    const dispute = service.state.disputes.disputes.at(-1);
    if (!dispute) throw new Error('There is no dispute.');
    // Returns to each window before looking, so the text may be one that the page shows only after
    // it has been brought up again.
    const seen = async (text: string) => {
      for (const page of both) {
        await comeBackTo(page);
        await page.getByText(text).first().waitFor();
      }
    };
    // Their sign-ins of two days ago have to be renewed.
    allowError(/401/);
    // The notice gave both sides 2 days for evidence. Moving the clock by that much ends the
    // period, which the sealed evidence then confirms.
    service.control.moveClock(2 * day);
    await seen('证据已封存');

    // ¥600 go back to her; of the other ¥1,200 he gets what the fee of 5 % leaves.
    disputes.decide(dispute.id, 60_000n, '译名不一致属实，术语表也未及时更新。');
    // The ruling was given as 60,000 hundredths, or ¥600. Of the frozen ¥1,800 that leaves ¥1,200;
    // 5 % of it is ¥60, and ¥1,140 remain for the provider.
    for (const page of both) {
      await followNotice(page, '退回需求方 ¥600，服务者实收 ¥1,140，平台佣金 ¥60', '查看争议');
      await page.getByText('裁决已生成，等待财务执行').first().waitFor();
      await page.getByText('双方部分承担').waitFor();
      const shares = page.getByLabel('裁决金额');
      // Exact matching matters: ¥60 is also the beginning of ¥600 and would otherwise find both.
      for (const share of ['¥600', '¥1,140', '¥60']) await shares.getByText(share, { exact: true }).waitFor();
    }
    // Executing the ruling only sets the refund going. Until the channel reports its arrival, the
    // pages must say that the money is still on its way.
    disputes.execute(dispute.id);
    await seen('退款处理中，钱还没到账');
    const { balances } = service.state.books;
    // Read before the refund arrives, so that the change can be measured. The map is asked again
    // afterwards and must by then hold the new balance.
    const inWechat = balances.get('wechat') ?? 0n;
    payments.refundArrives(dispute.order.id);
    await seen('争议已解决');
    expect(balances.get('wechat')).toBe(inWechat + 60_000n);
    // The node still names what it was to pay. From there both find out where that went.
    for (const page of both) {
      await page.getByRole('link', { name: '查看任务' }).click();
      await page.getByRole('tab', { name: '节点拆分情况' }).click();
      await page.getByText('人机协作 · 平台已裁决').waitFor();
      await page.getByRole('link', { name: '查看部分结算' }).click();
      for (const share of ['¥600', '¥1,140', '¥60']) await page.getByText(share, { exact: true }).waitFor();
    }
    expect(await figuresOf(provider)).toMatchObject({ balance: before.balance + 1_140 });
    // What is still in escrow is the reward of the last node.
    const escrow = `escrow ${dispute.order.id}` as const;
    // 90,000 hundredths are ¥900. The disputed ¥1,800 have left the escrow in full, so just the
    // unfinished node is covered by it.
    expect(balances.get(escrow)).toBe(90_000n);

    // He does that, too. When she has accepted it, nothing is left to be confirmed.
    await press(provider, '任务市场');
    await provider.getByRole('searchbox').fill(demoTasks.copywriting.title);
    await provider.keyboard.press('Enter');
    await press(provider, '接任务');
    await press(provider, '选择可领取节点');
    await press(provider, '确认领取此节点');
    await press(provider, '确认并生成回执');
    await provider.getByRole('link', { name: '进入执行并提交' }).click();
    await provider.getByRole('textbox', { name: '交付说明' }).fill('全部条目校对过，定稿在共享表格里。');
    await press(provider, '提交正式交付');
    await provider.getByText('正式交付版本已由服务端回读确认，等待发布方验收。').waitFor();

    await followNotice(publisher, '陈屿提交了「上架前终校」的交付 V1', '查看任务');
    await publisher.getByRole('link', { name: '验收本次提交' }).click();
    // The label ends in a number that is left open here; the pattern asks only for 符合, a space and
    // a digit.
    await publisher.getByRole('button', { name: /^符合 \d/ }).click();
    await press(publisher, '通过');
    await press(publisher, '提交验收决定');
    await confirm(publisher);
    await publisher.getByText('验收已确认；资金结果请核对结算与渠道记录。').waitFor();
    // The last node's ¥900 have been paid out, so the escrow must be at exactly zero, with no
    // remainder from the split.
    expect(balances.get(escrow)).toBe(0n);

    await followNotice(provider, '林沐验收通过了「上架前终校」的交付，款项已结算', '查看任务');
    // The provider reached the task through his notice. The publisher is still at the acceptance
    // and has to go back, so that the loop finds both on the task.
    await publisher.getByRole('link', { name: '返回' }).click();
    for (const page of both) {
      await page.getByText('争议已收口 · 资金已按裁决执行').waitFor();
      await openTaskGroup(page, '争议已解决：资金已按裁决执行');
    }
  },
);

/**
 * Waits for the confirmation before returning, so that the evidence is stored when the next step,
 * or the other side, looks for it.
 */
async function addEvidence(page: Page, address: string, words: string) {
  await page.getByLabel('证据文件地址').fill(address);
  await page.getByLabel('证据说明').fill(words);
  await press(page, '提交补充证据');
  await page.getByText('补充证据已写入证据室').waitFor();
}
