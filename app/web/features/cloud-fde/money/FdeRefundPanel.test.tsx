import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { createFdeCaseRecord } from '#web/features/cloud-fde/fdeRecord.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createCaseRefund } from './caseRefund.ts';
import { FdeCaseRefundPanel } from './FdeRefundPanel.tsx';

test('a refund can be asked for as soon as it is written, not only when the case is read again', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => json({ code: 0, data: { id: '5', version: 3, isOwner: true, state: 'completed', charge_points: 4_900 } }));
  const record = createFdeCaseRecord('5');
  const desk = createCaseRefund(record);
  await desk.refresh();
  const seen = record.getState().data;
  if (!seen) throw new Error('There is no case.');
  render(<FdeCaseRefundPanel desk={desk} seen={seen} />);
  const ask = screen.getByRole('button', { name: '确认金额并申请退款' });
  expect(ask).toHaveProperty('disabled', true);
  await userEvent.type(screen.getByLabelText(/申请退回积分/), '700');
  await userEvent.type(screen.getByLabelText(/退款依据/), '少一天');
  expect(ask).toHaveProperty('disabled', false);
});
