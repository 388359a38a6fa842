import type { CapabilityPublishSnapshot } from '#web/features/capability-publish/capabilityForm.ts';
import { plainMoneyText } from '#web/shared/format/money.ts';
import { moneyText } from '#web/shared/format/text.ts';
import type { ReviewStanding } from './reviewStanding.ts';

type Words = (form: CapabilityPublishSnapshot, before: ReviewStanding) => string;

interface ReviewStep {
  readonly busy: string;
  readonly isOpen: (standing: ReviewStanding) => boolean;
  readonly question: Words;
  readonly done: Words;
}

export type ReviewAction = 'submit' | 'withdraw' | 'publish';

/** What the owner of a card can do about its reviews. */
export const reviewActions: Readonly<Record<ReviewAction, ReviewStep>> = {
  submit: {
    busy: '正在提交人工审核…',
    isOpen: ({ workspaceEditable }) => workspaceEditable,
    question: ({ capabilityName, servicePackage }, { packageOnly }) => {
      const { packageName, priceAmount, deliveryDays, revisionCount } = servicePackage;
      return packageOnly
        ? `重新提交「${packageName}」的修订？已通过的能力卡保持锁定。`
        : `「${capabilityName}」与「${packageName}」将分别送审。服务包报价 ${moneyText(plainMoneyText(priceAmount))}，${deliveryDays} 天交付，包含 ${revisionCount} 次修改。确认提交吗？`;
    },
    done: (_form, { packageOnly }) =>
      packageOnly
        ? '主服务包已重新进入人工审核；能力卡审核凭证保持不变，公开门禁仍关闭。'
        : '已提交：可编辑对象分别进入人工审核，公开和交易门禁保持关闭。',
  },
  withdraw: {
    busy: '正在撤回审核…',
    isOpen: ({ inReview }) => inReview,
    question: (_form, { cardInReview, rejected }) => {
      if (cardInReview) return '撤回会同时撤回能力卡与待审主服务包，保留审核历史并恢复可编辑状态。确认撤回吗？';
      return rejected
        ? '本次只撤回主服务包审核，之后可以修改退回的能力卡并一起重新送审。确认撤回吗？'
        : '本次只撤回主服务包审核，已通过审核的能力卡保持不变。确认撤回吗？';
    },
    done: (_form, { cardInReview, rejected }) => {
      if (cardInReview) return '审核已撤回；能力卡与待审主服务包恢复草稿，审核轮次仍保留。';
      return rejected ? '主服务包审核已撤回，现在可以修改退回的内容。' : '主服务包审核已撤回并恢复可编辑；能力卡审核凭证保持不变。';
    },
  },
  publish: {
    busy: '正在上架能力卡…',
    isOpen: ({ bothApproved, listed }) => bothApproved && !listed,
    question: ({ scopeType }) =>
      `能力卡与主服务包均已形成有效审核凭证。确认按“${scopeType === 1 ? '私有能力' : '公开能力市场'}”手动上架吗？`,
    done: ({ scopeType }) =>
      scopeType === 1 ? '能力卡已手动设为私有能力；双审核凭证已回读。' : '能力卡已手动上架能力市场；双审核凭证已回读。',
  },
};
