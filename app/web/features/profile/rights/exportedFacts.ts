import { genders } from '#web/features/profile/edit/profileController.ts';
import { identityStatusTexts } from '#web/features/profile/identity/identityStatus.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { jsonText, textOr } from '#web/shared/format/text.ts';
import { requestStates, requestTypes } from './requestLabels.ts';

const names = new Map([
  ['id', '编号'],
  ['userId', '用户编号'],
  ['mobile', '手机号'],
  ['nickname', '昵称'],
  ['gender', '性别'],
  ['regionCode', '所在地区'],
  ['bio', '个人简介'],
  ['avatarUrl', '头像地址'],
  ['timezone', '时区'],
  ['identityStatus', '实名状态'],
  ['verified', '已通过实名认证'],
  ['verifiedAt', '认证时间'],
  ['ageBand', '年龄段'],
  ['adult', '已成年'],
  ['providerConfigured', '认证通道已开放'],
  ['enforcementEnabled', '操作前须实名'],
  ['friendUserId', '好友的用户编号'],
  ['conversationId', '会话编号'],
  ['role', '身份'],
  ['messageId', '消息编号'],
  ['createTime', '时间'],
  ['requestType', '申请类型'],
  ['currentStatus', '状态'],
  ['submittedAt', '提交时间'],
  ['exportExpiresAt', '清单有效至'],
]);

/** What the codes in a field mean. */
const words: Readonly<Record<string, (code: string) => string | undefined>> = {
  gender: (code) => genders[Number(code)],
  identityStatus: (code) => identityStates.get(code),
  ageBand: (code) => ageBands.get(code),
  role: (code) => roles.get(code),
  requestType: (code) => requestTypes.get(code.toLowerCase()),
  currentStatus: (code) => requestStates.get(code.toLowerCase())?.label,
};

const identityStates = new Map<string, string>(Object.entries(identityStatusTexts));
const ageBands = new Map([
  ['under_14', '14 岁以下'],
  ['14_17', '14 至 17 岁'],
  ['adult', '成年'],
]);
const roles = new Map([
  ['owner', '群主'],
  ['admin', '管理员'],
  ['member', '成员'],
]);

/** What a field of an export is called. One that is not listed is shown as the service names it. */
export const fieldName = (field: string): string => names.get(field) ?? field;

/** What stands in it. */
export function fieldText(field: string, value: unknown): string {
  if (typeof value === 'boolean') return value ? '是' : '否';
  if (typeof value === 'object' && value !== null) return jsonText(value);
  const text = textOr(value, '—');
  return words[field]?.(text) ?? (/^\d{4}-\d\d-\d\d[T ]\d/.test(text) ? timeText(text) : text);
}
