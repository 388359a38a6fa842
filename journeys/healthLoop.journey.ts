import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { User } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import type { LocalService } from '#local-service/server.ts';
import { staySignedIn } from '#local-service/testClient.ts';
import { checkScreen } from './harness/checkScreen.ts';
import { journey } from './harness/journey.ts';

const { linMu } = demoUsers;
const answers = { answerSleep: 'poor', answerExercise: 'mid', answerDiet: 'good', answerStress: 'mid', answerFocus: 'long' };

const assess = async (service: LocalService, user: User) =>
  (await staySignedIn(service, user))('POST health/assessment/submit', { ...answers, assessmentNote: '' });

const checkinsOf = async (service: LocalService, user: User) => {
  const { data } = await (await staySignedIn(service, user))('GET health/checkin/page');
  return (data as { list: readonly { checkinNote: string }[] }).list.map(({ checkinNote }) => checkinNote);
};

async function answer(page: Page, ...labels: readonly string[]) {
  for (const name of labels) await page.getByRole('radio', { name, exact: true }).check();
}

const tabTo = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '身心健康导航' }).getByRole('link', { name, exact: true }).click();

const submitCheckin = (page: Page) => page.getByRole('button', { name: '提交本次打卡' }).click();

/** What the browser does when its user comes back to the window. */
const comeBack = (page: Page) => page.evaluate(() => void window.dispatchEvent(new Event('focus')));

journey.beforeEach(({ service }) => service.control.moveToMorning());

journey('without an assessment there is no plan, and what was answered waits', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/health/plan');
  await page.getByText('暂无今日计划').waitFor();
  await checkScreen(page, 'health-plan-none');
  await page.getByRole('link', { name: '去完成自评' }).click();
  await answer(page, '明显不足', '比较充足', '规律', '可以应对');
  await page.reload();
  await page.getByText('还有 1 题未选').waitFor();
  await page.getByText('暂无可用自评').waitFor();
  await checkScreen(page, 'health-assessment');
});

journey('a day goes from the assessment over its plan to the report of a check-in', async ({ openProfile }) => {
  const page = await openProfile(linMu).openWindow('/health/assessment');
  await answer(page, '明显不足', '比较充足', '规律', '可以应对', '容易专注');
  await page.getByRole('button', { name: '提交自评并生成今日计划' }).click();
  await page.getByText('今日已完成').waitFor();
  await page.getByRole('heading', { name: '今日自评结果' }).waitFor();
  await page.getByRole('switch', { name: '在能力卡上展示健康综合分' }).check();
  await page.getByText('已开启：所有人都能在你的能力卡上看到健康综合分').waitFor();
  await checkScreen(page, 'health-assessment-done');

  await page.getByRole('link', { name: '查看今日计划' }).click();
  await page.getByText('0 / 4').waitFor();
  await checkScreen(page, 'health-plan');
  await page.getByRole('button', { name: '记录本次完成情况' }).click();
  await page.getByRole('heading', { name: '第 1 次健康打卡' }).waitFor();
  await page.getByRole('checkbox', { name: '喝六杯水' }).check();
  await submitCheckin(page);
  await page.getByText('刚刚生成').waitFor();
  await page.getByText('完成 1 项，心情 3 分。').waitFor();
  await checkScreen(page, 'health-report');
});

journey('each check-in of a day has a report, which is new only once', async ({ service, openProfile }) => {
  await assess(service, linMu);
  const page = await openProfile(linMu).openWindow('/health/checkin');
  for (const count of [1, 2, 3]) {
    await page.getByRole('heading', { name: `第 ${count} 次健康打卡` }).waitFor();
    await submitCheckin(page);
    await page.getByText('刚刚生成').waitFor();
    await tabTo(page, '健康打卡');
  }
  await tabTo(page, '单次报告');
  await page.getByText('综合分 · 最近 3 次打卡').waitFor();
  await checkScreen(page, 'health-reports');

  await page.goBack();
  await page.getByRole('heading', { name: '第 4 次健康打卡' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: /^单次报告 · / }).waitFor();
  expect(await page.getByText('刚刚生成').count()).toBe(0);
  await page.getByRole('link', { name: '返回报告列表' }).click();
  await page.getByText('共 3 条').waitFor();
});

journey(
  'a check-in whose answer is lost is recorded once, though the window was reloaded',
  async ({ service, openProfile, allowError }) => {
    allowError(/ERR_EMPTY_RESPONSE/);
    await assess(service, linMu);
    const page = await openProfile(linMu).openWindow('/health/checkin');
    await page.getByLabel('本次备注（可选）').fill('散步以后');
    service.control.next({ method: 'POST', path: 'health/checkin' }, { lose: 'answer' });
    await submitCheckin(page);
    await page.getByText('内容不变时再次提交，不会重复记录').waitFor();
    await page.getByRole('listitem').filter({ hasText: '散步以后' }).waitFor();
    await checkScreen(page, 'health-checkin-unconfirmed');

    await page.reload();
    await page.getByText('这次打卡的结果未确认').waitFor();
    await submitCheckin(page);
    await page.getByText('刚刚生成').waitFor();
    expect(await checkinsOf(service, linMu)).toEqual(['散步以后']);
  },
);

journey("past midnight yesterday's assessment and plan are not today's", async ({ service, openProfile, allowError }) => {
  // The sign-in is renewed meanwhile.
  allowError(/401/);
  await assess(service, linMu);
  const { openWindow } = openProfile(linMu);
  const [assessment, checkin] = [await openWindow('/health/assessment'), await openWindow('/health/checkin')];
  await assessment.getByText('今日已完成').waitFor();
  await checkin.getByRole('checkbox', { name: '喝六杯水' }).check();
  await checkin.getByLabel('本次备注（可选）').fill('昨晚写下的');

  service.control.moveClock(24 * 3_600_000);
  await comeBack(assessment);
  await assessment.getByRole('heading', { name: '最近一次结果' }).waitFor();
  await assessment.getByText('今日已完成').waitFor({ state: 'detached' });
  await submitCheckin(checkin);
  await checkin.getByText('今日计划已更新，请核对后再次提交').waitFor();
  await checkin.getByText('尚未生成今日计划，请先完成自评。').waitFor();

  // The other window brings the new plan.
  await assess(service, linMu);
  await comeBack(checkin);
  await checkin.getByRole('checkbox', { name: '喝六杯水', checked: false }).waitFor();
  await submitCheckin(checkin);
  await checkin.getByText('完成 0 项').waitFor();
  expect(await checkinsOf(service, linMu)).toEqual(['昨晚写下的']);
});
