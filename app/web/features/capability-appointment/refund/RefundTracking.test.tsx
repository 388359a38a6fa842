/*
 * Renders the refund page against a served answer and checks what stays on it when a reading
 * fails. `open` starts the service, waits for the first readings and returns the list of calls, so
 * a test can count the later ones too.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, test } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { topbarPageActionsId } from '#web/shared/ui/TopbarPageActions.tsx';
import { json, serve } from '#web/testService.ts';
import { RefundTracking } from './RefundTracking.tsx';

beforeEach(() => saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' }));

const refused = (msg: string) => json({ code: 500, msg });
/**
 * Tells the two readings of the page apart: the refund, and the appointment it belongs to.
 */
const isRefund = (path: string) => path.endsWith('/refund');

async function open(answer: (path: string) => Response) {
  const calls = serve(({ path }) => answer(path));
  // The async `act` lets the answers arrive and the page settle before the first query.
  await act(async () =>
    render(
      <MemoryRouter>
        <div id={topbarPageActionsId} />
        <RefundTracking appointmentId="5" />
      </MemoryRouter>,
    ),
  );
  return calls;
}

test('without the appointment the refund can still be followed', async () => {
  await open((path) => (isRefund(path) ? json({ code: 0, data: { status: 'pending', paymentAmount: 80 } }) : refused('预约读取失败')));
  screen.getByRole('heading', { name: '退款申请已提交' });
  expect(screen.getAllByText('¥80').length).toBeGreaterThan(0);
});

test('a reading that nobody asked for takes nothing away, one that was asked for says why it failed', async () => {
  let isDown = false;
  const calls = await open((path) =>
    isDown ? refused(isRefund(path) ? '退款读取失败' : '预约读取失败') : json({ code: 0, data: { status: 'pending' } }),
  );
  isDown = true;
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
  // Two readings on opening and two more when the page is looked at again.
  expect(calls).toHaveLength(4);
  screen.getByRole('heading', { name: '退款申请已提交' });
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: '刷新退款进度' })));
  // A failure that was asked for does replace the refund: the button pressed next exists only on
  // the page without one.
  screen.getByText('预约读取失败');
  isDown = false;
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: '重新读取' })));
  screen.getByRole('heading', { name: '退款申请已提交' });
});
