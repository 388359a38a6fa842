import { ownStepOf } from '#web/features/capability-appointment/appointmentProgress.ts';
import type { Appointment, AppointmentInvitation } from '#web/features/capability-appointment/appointmentRecords.ts';
import { isTerminalAppointmentState } from '#web/features/capability-appointment/appointmentStates.ts';

/** In which role the user looks at appointments, and what is said in each. */
export const scopes = {
  requester: { label: '我预约的', none: '可以从能力市场选择能力并发起预约。' },
  provider: { label: '我收到的', none: '需求方完成微信支付后，预约才会进入服务者待确认列表。' },
  invited: { label: '邀请我的', none: '' },
};
export type AppointmentScope = keyof typeof scopes;

export const statusFilters = [
  { value: 'all', label: '全部' },
  { value: 'todo', label: '待我处理' },
  { value: 'completed', label: '已完成' },
];

export const invitationFilters = [
  { value: 'all', label: '全部' },
  { value: 'pending', label: '待我确认' },
  { value: 'accepted', label: '已进群' },
  { value: 'rejected', label: '已拒绝' },
  { value: 'left', label: '已退出' },
];

const isShownUnder = new Map<string, (state: string) => boolean>([
  ['todo', (state) => !isTerminalAppointmentState(state)],
  ['completed', (state) => state === 'completed'],
]);

const isWaiting = (appointment: Appointment) => ownStepOf(appointment) !== undefined;
export const countWaiting = (appointments: readonly Appointment[]): number => appointments.filter(isWaiting).length;

/** What waits for the user comes first, and of that what is due first. */
export function shownAppointments(appointments: readonly Appointment[], status: string, words: string): readonly Appointment[] {
  const shown = appointments.filter(
    ({ id, state, capabilityName, packageName, providerName, requesterName }) =>
      (isShownUnder.get(status)?.(state) ?? true) && holds(words, [`AP-${id}`, capabilityName, packageName, providerName, requesterName]),
  );
  const dueAt = ({ deadline }: Appointment) => deadline?.at ?? 'later';
  const waiting = shown.filter(isWaiting).sort((one, other) => dueAt(one).localeCompare(dueAt(other)));
  return [...waiting, ...shown.filter((appointment) => !isWaiting(appointment))];
}

export const shownInvitations = (invitations: readonly AppointmentInvitation[], words: string): readonly AppointmentInvitation[] =>
  invitations.filter(({ appointmentId, inviterUserId, inviterName, appointmentState }) =>
    holds(words, [`AP-${appointmentId}`, inviterUserId, inviterName, appointmentState]),
  );

const holds = (words: string, texts: readonly string[]): boolean =>
  texts.some((text) => text.toLowerCase().includes(words.trim().toLowerCase()));

/** Why a list has nothing to show, and where to look instead. */
export function whyNoAppointments(scope: 'requester' | 'provider', status: string, words: string) {
  if (words.trim()) return { title: '没有匹配的预约', detail: '请调整搜索词或状态筛选。' };
  if (status === 'todo') return { title: '当前没有待处理预约', detail: '需要你处理的预约会出现在这里。' };
  return { title: '当前角色下还没有预约', detail: scopes[scope].none };
}

export function whyNoInvitations(status: string, words: string) {
  if (words.trim()) return { title: '没有匹配的邀请', detail: '请调整搜索词或邀请状态筛选。' };
  if (status === 'pending') return { title: '当前没有待确认的邀请', detail: '预约双方在履约期间邀请你时，这里会出现待确认的进群邀请。' };
  return { title: '当前筛选下没有邀请记录', detail: '请切换到其它邀请状态查看历史记录。' };
}
