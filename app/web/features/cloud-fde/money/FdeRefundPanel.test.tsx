import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { createFdeCaseRecord, type FdeCaseRecord } from '#web/features/cloud-fde/fdeRecord.ts';
import type { FdeCase } from '#web/features/cloud-fde/fdeRecords.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import type { SeenRecord } from '#web/shared/commands/recordReader.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { type CaseRefundController, createCaseRefundController } from './caseRefundController.ts';
import { FdeCaseRefundPanel } from './FdeRefundPanel.tsx';

const owned = { id: '5', version: 3, isOwner: true, state: 'completed', charge_points: 4_900 };

/** The panel beside the case as it is read. */
function Case({ record, controller }: { readonly record: FdeCaseRecord; readonly controller: CaseRefundController }) {
  const { data } = useController<SeenRecord<FdeCase>>(record);
  return data && <FdeCaseRefundPanel controller={controller} seen={data} />;
}

test('a refund is said to wait for its review only until that is over', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  let now: object = owned;
  serve(({ method }) => {
    if (method === 'POST')
      now = { ...owned, version: 4, refund_pending_id: '9', refunds: [{ id: '9', state: 'pending', requested_points: 700 }] };
    return json({ code: 0, data: method === 'POST' ? {} : now });
  });
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  const record = createFdeCaseRecord('5');
  const controller = createCaseRefundController(record);
  await controller.refresh();
  render(<Case record={record} controller={controller} />);
  act(() => controller.edit({ points: '700', reason: '少一天' }));
  await userEvent.click(screen.getByRole('button', { name: '确认金额并申请退款' }));
  await screen.findByText('退款申请已提交，等待平台审核');
  now = { ...owned, version: 5, refunds: [{ id: '9', state: 'approved', requested_points: 700 }] };
  await act(() => record.follow());
  await screen.findByText('退款已通过');
  expect(screen.queryByText('退款申请已提交，等待平台审核')).toBeNull();
});

test('a refund can be asked for as soon as it is written, not only when the case is read again', async () => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  serve(() => json({ code: 0, data: owned }));
  const record = createFdeCaseRecord('5');
  const controller = createCaseRefundController(record);
  await controller.refresh();
  const seen = record.getState().data;
  if (!seen) throw new Error('There is no case.');
  render(<FdeCaseRefundPanel controller={controller} seen={seen} />);
  const ask = screen.getByRole('button', { name: '确认金额并申请退款' });
  expect(ask).toHaveProperty('disabled', true);
  await userEvent.type(screen.getByLabelText(/申请退回积分/), '700');
  await userEvent.type(screen.getByLabelText(/退款依据/), '少一天');
  expect(ask).toHaveProperty('disabled', false);
});
