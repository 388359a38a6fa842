import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { HealthScoreVisibilityCard } from './HealthScoreVisibilityCard.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const down = () => json({ code: 500, msg: '服务繁忙' });

/** The service, which can be down for reads, for writes, or only for the answers to them. */
function serveSettings(fails: { read?: boolean; write?: boolean; answer?: boolean }) {
  let healthScorePublic = 0;
  serve(({ method, body }) => {
    if (method === 'GET') return fails.read ? down() : json({ code: 0, data: { healthScorePublic } });
    if (fails.write) return down();
    ({ healthScorePublic } = JSON.parse(body));
    return fails.answer ? down() : json({ code: 0 });
  });
}

async function turnOn() {
  render(<HealthScoreVisibilityCard />);
  await userEvent.click(await screen.findByRole('switch'));
}

test('while nobody knows whether the score is public the card claims neither', async () => {
  const fails = { read: false };
  serveSettings(fails);
  render(<HealthScoreVisibilityCard />);
  expect(screen.queryByText(/已开启|已关闭/)).toBeNull();
  const box = await screen.findByRole('switch');
  fails.read = true;
  await userEvent.click(box);
  await screen.findByText('展示设置读取失败，刷新页面后再试。');
  expect([screen.queryByText(/已开启|已关闭/), screen.getByRole('checkbox')]).toMatchObject([
    null,
    { disabled: true, indeterminate: true },
  ]);
  fails.read = false;
  await userEvent.click(screen.getByRole('button', { name: '重新读取' }));
  await screen.findByText(/已开启/);
});

test('a refused change leaves the switch as it was', async () => {
  serveSettings({ write: true });
  await turnOn();
  await screen.findByText('服务繁忙');
  expect(screen.getByRole('switch')).toHaveProperty('checked', false);
});

test('a change that was made though its answer failed is no failure', async () => {
  serveSettings({ answer: true });
  await turnOn();
  await screen.findByText('对外只展示综合分和它的记录日期，不含睡眠、压力等分项；随时可以关闭。');
  expect([screen.getByRole('switch'), screen.queryByRole('alert')]).toMatchObject([{ checked: true }, null]);
});

test('while a change is on its way nobody is said to be kept out', async () => {
  let answer = () => {};
  serve(({ method }) => {
    if (method === 'GET') return json({ code: 0, data: { healthScorePublic: 1 } });
    return new Promise((resolve) => {
      answer = () => resolve(json({ code: 400, msg: '暂时不能修改' }));
    });
  });
  render(<HealthScoreVisibilityCard />);
  await userEvent.click(await screen.findByRole('switch'));
  await screen.findByText('正在保存…');
  expect([screen.getByRole('switch'), screen.queryByText(/^已关闭|^已开启/)]).toMatchObject([{ checked: false }, null]);
  answer();
  await screen.findByText('暂时不能修改');
  expect([screen.getByRole('switch'), screen.queryByText(/^已开启/)]).toMatchObject([{ checked: true }, {}]);
});
