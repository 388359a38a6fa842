import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/** How people find their way in a story: by the navigation, their notices and their own figures, never by an address. */

export async function openSection(page: Page, name: string) {
  await page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name }).click();
}

/** Opens what the newest notice with these words is about. */
export async function followNotice(page: Page, words: string, link: string) {
  await page.getByRole('button', { name: /^通知，/ }).click();
  await page.getByRole('listitem').filter({ hasText: words }).first().getByRole('link', { name: link }).click();
}

/** How many notices the bell says are unread. */
export async function countUnread(page: Page) {
  return Number(/\d+/.exec((await page.getByRole('button', { name: /^通知/ }).getAttribute('aria-label')) ?? '')?.[0] ?? 0);
}

/** What the personal centre says of somebody's work. */
export async function readFigures(page: Page) {
  await openSection(page, '个人中心');
  const figure = async (name: string) =>
    (await page.getByText(name, { exact: true }).locator('xpath=following-sibling::dd').textContent()) ?? '';
  await expect.poll(() => figure('可用余额')).toMatch(/^¥/);
  return { orders: Number(await figure('完成单量')), balance: Number((await figure('可用余额')).replace(/[¥,]/g, '')) };
}
