import { fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import CapabilityPublishWorkspace from './CapabilityPublishWorkspace.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' }));

const open = (mode: 'chat' | 'form') =>
  render(
    <MemoryRouter>
      <CapabilityPublishWorkspace mode={mode} />
    </MemoryRouter>,
  );

test.each(['chat', 'form'] as const)('a draft that could not be read does not look like an empty one: %s', async (mode) => {
  const calls = serve((_call, count) =>
    count === 1
      ? json({ code: 500, msg: '服务繁忙' })
      : json({ code: 0, data: { sessionId: 5, snapshot: { capabilityName: '官网设计' } } }),
  );
  open(mode);
  await screen.findByText(/服务繁忙/);
  expect(screen.queryAllByRole('textbox')).toEqual([]);
  fireEvent.click(screen.getByRole('button', { name: '重新读取' }));
  await screen.findAllByRole('textbox');
  expect(calls.length).toBeGreaterThan(1);
});

test('a card that was sent back is changed once its package is no longer under review', async () => {
  const session = { sessionId: 5, capabilityId: 20, publishRevision: 1, capabilityEditable: true, servicePackageEditable: false };
  const pack = { id: 30, capabilityId: 20, reviewStatus: 1 };
  serve(({ path }) => {
    const data = path.endsWith('/service-package') ? pack : path.endsWith('/20') ? { id: 20, reviewStatus: 3 } : session;
    return json({ code: 0, data: { ...data, snapshot: { capabilityName: '官网设计' } } });
  });
  const { unmount } = open('chat');
  await screen.findByText('退回的内容要等其余部分审完才能修改；撤回待审对象后可以马上修改。');
  expect(screen.queryByRole('button', { name: '修改退回内容' })).toBeNull();
  unmount();
  Object.assign(pack, { reviewStatus: 5 });
  Object.assign(session, { servicePackageEditable: true });
  open('chat');
  await screen.findByRole('button', { name: '修改退回内容' });
});

test('a number that the service would not take is named with its limit', async () => {
  const servicePackage = { priceAmount: '800', deliveryDays: '3', revisionCount: '25' };
  serve(() =>
    json({ code: 0, data: { sessionId: 5, snapshot: { capabilityName: '官网设计', referencePrice: '1200.555', servicePackage } } }),
  );
  open('form');
  const days = await screen.findByRole('textbox', { name: /^交付天数/ });
  fireEvent.focus(days);
  fireEvent.change(days, { target: { value: '2.5' } });
  const said = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);
  const others = ['请填写大于 0 的金额，最多两位小数。', '请填写 0 到 20 的整数。'];
  expect(said()).toEqual(others);
  fireEvent.blur(days);
  expect(said()).toEqual([others[0], '请填写整天数，至少 1 天。', others[1]]);
  screen.getByText(/；需要修改：参考价格、交付天数、包含的修改次数$/);
});
