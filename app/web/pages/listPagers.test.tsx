import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { OwnCapabilities } from '#web/features/capability-publish/cards/OwnCapabilities.tsx';
import { OfferedAgents } from '#web/features/market/agents/OfferedAgents.tsx';
import { OfferedCapabilities } from '#web/features/market/capabilities/OfferedCapabilities.tsx';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';

const lists: readonly (readonly [name: string, ReactElement])[] = [
  ['the capability market', <OfferedCapabilities key="1" />],
  ['the agent market', <OfferedAgents key="2" />],
  ['one’s own capability cards', <OwnCapabilities key="3" onPublish={() => {}} />],
];

/** Its first page can be read; `later` says what becomes of the others. */
async function open(list: ReactElement, later: () => Response | Promise<Response>) {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  const calls = serve(({ query }) =>
    Number(query.get('pageNo') ?? 1) > 1 ? later() : json({ code: 0, data: { list: [{ id: 1, name: '海报设计' }], total: 90 } }),
  );
  render(<MemoryRouter>{list}</MemoryRouter>);
  const next = await screen.findByRole('button', { name: '下一页' });
  return { next, asked: () => calls.map(({ query }) => query.get('pageNo')) };
}

test.each(lists)('%s can be turned on while a page is still being read, by the same button', async (_name, list) => {
  const { next, asked } = await open(list, () => new Promise(() => {}));
  for (const page of ['2', '3']) {
    fireEvent.click(next);
    await waitFor(() => expect(asked()).toContain(page));
    expect(screen.getByRole('button', { name: '下一页' })).toBe(next);
  }
});

test.each(lists.slice(0, 2))('%s can be turned on from a page that could not be read', async (_name, list) => {
  const { next } = await open(list, () => json({ code: 400, msg: '读取失败了' }));
  fireEvent.click(next);
  await screen.findByText(/读取失败了/);
  expect(screen.getByRole('button', { name: '下一页' })).toBe(next);
});

test('a market does not say how long it was under other conditions', async () => {
  await open(<OfferedCapabilities />, () => json({ code: 400 }));
  serve(() => new Promise(() => {}));
  fireEvent.click(screen.getByRole('button', { name: '筛选' }));
  fireEvent.click(screen.getByRole('button', { name: '¥0–300' }));
  expect(screen.queryByText(/共 90 项/)).toBeNull();
});
