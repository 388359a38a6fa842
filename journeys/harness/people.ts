import type { Page } from 'playwright-core';

/** How people find their way in a story: by the names on the buttons, their notices and their lists. They type no addresses. */

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Says yes to what the page asks. */
export const confirm = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '确认' }).click();

/** The user looks at this window again. */
export const comeBackTo = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('focus')));

export const openSection = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name }).click();

const bellOf = (page: Page) => page.getByRole('button', { name: /^通知(，|$)/ });

/** How many notices the bell says are unread. */
export async function countUnread(page: Page): Promise<number> {
  return Number(/\d+/.exec((await bellOf(page).getAttribute('aria-label')) ?? '')?.[0] ?? 0);
}

/** Opens what the newest notice with these words is about. */
export async function followNotice(page: Page, words: string, link: string): Promise<void> {
  await bellOf(page).click();
  await page.getByRole('listitem').filter({ hasText: words }).first().getByRole('link', { name: link }).click();
}

/** Opens one of the user's own lists of tasks. */
export async function openOwnPages(page: Page, list: '我的任务' | '我承接的'): Promise<void> {
  await openSection(page, '任务市场');
  await page.getByRole('tab', { name: list }).click();
}

/** The number of the task that is being published: its page has it ready, folded, for whoever is asked for it. */
export const taskNumberOn = async (page: Page) => (await page.locator('dt:text("任务编号") + dd').first().textContent()) ?? '';

/** From a task to its group, where this has been written. */
export async function openTaskGroup(page: Page, line: string): Promise<void> {
  await page.getByRole('link', { name: '进入任务群' }).click();
  await page.getByRole('log').getByText(line).waitFor();
}

/** What the personal centre says of the user's work and money. */
export async function figuresOf(page: Page) {
  await openSection(page, '个人中心');
  const figure = async (name: string) => {
    const value = page.locator('dl > div').filter({ hasText: name }).locator('dd').first();
    await value.filter({ hasText: /\d/ }).waitFor();
    return Number((await value.innerText()).replace(/[¥,]/g, ''));
  };
  return { orders: await figure('完成单量'), balance: await figure('可用余额') };
}
