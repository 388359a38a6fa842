import type { AgencySharingConsent } from '#web/features/agency/agencyApi.ts';

/** The terms under which the agency of a province gets to know its users, as both screens tell them. */
const agencySharedDataText =
  '你的昵称、手机号、账号状态与注册时间、你自己填写的所在地区，以及被分配给代理商之后你作为付款方的订单基本信息（编号、标题、状态、金额、时间）';
const agencySharingPurposeText = '仅用于代理商通过电话、短信或微信联系你，提供咨询、使用指导和线下服务';
const agencyNeverSharedText = '实名信息、健康数据、聊天内容、支付与钱包信息不会提供';
export const agencySharingChoiceText =
  '不同意不影响你使用Telvaro管家的任何功能，由总部继续为你服务；同意后也可以随时在「个人中心 → 区域代理商信息共享」撤回。';
export const agencyWithdrawEffectText =
  '撤回后，代理商将不能再查看你的任何信息，你会退回总部服务，并且以后不再被分配给代理商。撤回不影响你使用Telvaro管家的其他功能，之后也可以重新同意。';

/** Who gets to know the user. */
export function agencyRecipientText({ assigned, agencyName, agencyContactPhone }: AgencySharingConsent): string {
  if (!assigned || !agencyName) return '你所在省级区域的唯一授权代理商';
  return `${agencyName}（你所在区域的唯一授权代理商${agencyContactPhone && `，联系电话 ${agencyContactPhone}`}）`;
}

export type SharingChoice = 'accept' | 'decline' | 'withdraw';

interface SharingState {
  readonly label: string;
  readonly sentence: string;
  readonly look: string;
  readonly choices: readonly SharingChoice[];
}

const states = {
  unpublished: { label: '未开放', sentence: '授权书尚未发布，代理商看不到你的任何信息', look: '', choices: [] },
  accepted: { label: '已同意', sentence: '你已同意向区域代理商共享信息', look: 'is-success', choices: ['withdraw'] },
  withdrawn: { label: '已撤回', sentence: '你已撤回，不会再被分配给代理商', look: '', choices: ['accept'] },
  declined: { label: '未同意', sentence: '你选择了不共享', look: '', choices: ['accept'] },
  open: { label: '未选择', sentence: '你还没有作出选择', look: 'is-warning', choices: ['decline', 'accept'] },
} as const satisfies Record<string, SharingState>;

/** How the user has decided, and what they can choose now. */
export function sharingStateOf({ published, accepted, noAssign, decision }: AgencySharingConsent): SharingState {
  if (!published) return states.unpublished;
  if (accepted) return states.accepted;
  if (noAssign || decision === 'withdrawn') return states.withdrawn;
  return decision === 'declined' ? states.declined : states.open;
}

/** The terms, in the order in which one asks about them. */
export const sharingTermsOf = (consent: AgencySharingConsent) => [
  { label: '共享对象', value: agencyRecipientText(consent), isWide: true },
  { label: '共享内容', value: agencySharedDataText, isWide: true },
  { label: '用途', value: `${agencySharingPurposeText}；${agencyNeverSharedText}`, isWide: true },
];

/** Whether the service now holds what the user has chosen about this version of the terms. */
export function isChosen(choice: SharingChoice, version: string, seen: AgencySharingConsent): boolean {
  if (choice === 'withdraw') return sharingStateOf(seen) === states.withdrawn;
  return seen.version === version && seen.decision === (choice === 'accept' ? 'accepted' : 'declined');
}
