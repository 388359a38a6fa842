import { expect, test } from 'vitest';
import { toAppointment } from '#web/features/capability-appointment/appointmentRecords.ts';
import { standingOf } from './bookedStanding.ts';

test.each([
  ['nobody has answered', { status: 'awaiting_provider', paymentStatus: 1 }, '等待服务者接单'],
  ['the record lags behind its payment', { status: 'pending_payment', paymentStatus: 1 }, '等待服务者接单'],
  ['its provider has agreed', { status: 'confirmed', paymentStatus: 1 }, '履约中'],
  ['the work is there', { status: 'delivered', paymentStatus: 1 }, '待验收'],
  ['it was refused', { status: 'refund_pending', paymentStatus: 2 }, '预约已作废'],
  ['the money is back', { status: 'refunded', paymentStatus: 3 }, '预约已作废'],
])('a paid booking says how it stands once %s', (_name, row, step) =>
  expect(standingOf({ paid: true, closedState: '' }, toAppointment(row)).step).toBe(step),
);
