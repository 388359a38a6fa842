import { readFile } from 'node:fs/promises';
import { expect } from 'vitest';
import { demoUsers } from '#local-service/demoUsers.ts';
import { journey } from './harness/journey.ts';

const { linMu, chenYu, zhaoKe } = demoUsers;

journey('a PDF is dropped on a conversation, sent, scanned, and saved by the other one', async ({ openProfile }) => {
  const linMus = await openProfile(linMu).openWindow('/messages');
  const chenYus = await openProfile(chenYu).openWindow('/messages');
  await linMus.getByRole('button', { name: /^陈屿/ }).click();
  await chenYus.getByRole('button', { name: /^林沐/ }).click();

  const pdf = '%PDF-1.4\n%%EOF\n';
  const dataTransfer = await linMus.evaluateHandle((content) => {
    const dragged = new DataTransfer();
    dragged.items.add(new File([content], '报价:第二版.pdf', { type: 'application/pdf' }));
    return dragged;
  }, pdf);
  await linMus.getByRole('log').dispatchEvent('drop', { dataTransfer });
  await linMus.getByRole('button', { name: '移除附件' }).waitFor();
  await linMus.getByRole('button', { name: '发送', exact: true }).click();

  const received = chenYus.getByRole('article').filter({ hasText: '报价:第二版.pdf' });
  await received.getByText('application/pdf · 15 B · 安全扫描通过').waitFor();
  const saving = chenYus.waitForEvent('download');
  await received.getByRole('button', { name: '下载' }).click();
  const saved = await saving;
  expect(saved.suggestedFilename()).toBe('报价_第二版.pdf');
  expect(await readFile(await saved.path(), 'utf8')).toBe(pdf);
});

journey('a picture stays open while the others go on writing', async ({ openProfile, service }) => {
  const { im } = service.control;
  const page = await openProfile(linMu).openWindow('/messages');
  await page.getByRole('button', { name: /^赵可/ }).click();
  await page.getByRole('log').getByRole('img', { name: '看板草图.png' }).click();
  const picture = page.getByRole('dialog').getByRole('img', { name: '看板草图.png' });
  await picture.waitFor();

  const conversation = im.direct(linMu.id, zhaoKe.id);
  im.fill(linMu.id, conversation, 40);
  im.say(zhaoKe.id, conversation, '橙色的版本也好了');
  await page.getByText('橙色的版本也好了').last().waitFor();
  expect(await picture.isVisible()).toBe(true);
});
