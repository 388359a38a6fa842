import type { CapabilityCard, capabilityManageFlags } from '#web/features/capability-publish/capabilityCard.ts';
import { capabilityConversationApi } from '#web/features/capability-publish/capabilityConversationApi.ts';
import {
  type CapabilityPublishSession,
  capabilityConversationHasContent,
  type ReviewedObject,
} from '#web/features/capability-publish/capabilityRecords.ts';
import { isTypedFor } from '#web/features/capability-publish/keptDraft.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { RequestError } from '#web/shared/api/requestError.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { asSentence } from '#web/shared/format/text.ts';
import { goTo } from '#web/shared/navigation/sections.ts';

interface ManageAction {
  readonly offeredBy: keyof ReturnType<typeof capabilityManageFlags>;
  readonly label: string;
  readonly question: string;
  readonly send: (cardId: BusinessId) => Promise<unknown>;
  readonly done: string;
  /** Whether the card shows it. There is none once it is deleted. */
  readonly confirms: (card: ReviewedObject | undefined) => boolean;
  readonly isDanger?: true;
  /** What it does for good. */
  readonly finalAct?: string;
}

/** In the order of their buttons. */
export const manageActions = {
  revise: {
    offeredBy: 'canRevise',
    label: '修改',
    question: '这张能力卡已通过审核。开始修改会自动下架并转为草稿，改完需要重新提交人工审核，通过后才能再次上架。继续吗？',
    send: capabilityConversationApi.revise,
    done: '已退出市场并转为草稿，改完需重新提交审核',
    confirms: (card) => card?.status === 1,
  },
  cancelRevise: {
    offeredBy: 'canCancelRevise',
    label: '撤销修改',
    question: '这张卡还没改过内容，撤销修改后会恢复到下架前的状态，不需要重新审核。确定撤销吗？',
    send: capabilityConversationApi.cancelRevise,
    done: '已撤销修改，能力卡恢复到下架前的状态',
    confirms: (card) => card !== undefined && card.status >= 4,
  },
  withdraw: {
    offeredBy: 'canWithdraw',
    label: '撤回审核',
    question: '撤回后能力卡回到可编辑状态，需要重新提交审核，确定撤回吗？',
    send: (cardId) => capabilityConversationApi.withdrawReview(cardId),
    done: '已撤回审核，能力卡回到可编辑状态',
    confirms: (card) => card?.status === 1,
  },
  unpublish: {
    offeredBy: 'canUnpublish',
    label: '下架',
    question: '下架后退出能力卡市场，已产生的预约不受影响，确定下架吗？',
    send: capabilityConversationApi.unpublish,
    done: '已下架，能力卡退出市场',
    confirms: (card) => card?.status === 4,
    isDanger: true,
  },
  delete: {
    offeredBy: 'canDelete',
    label: '删除',
    question: '删除后不可恢复，确定删除这张能力卡吗？',
    send: capabilityConversationApi.remove,
    done: '已删除',
    confirms: (card) => card === undefined,
    isDanger: true,
    finalAct: '删除能力卡',
  },
} as const satisfies Record<string, ManageAction>;

export type ManageActionKey = keyof typeof manageActions;

/** What runs with a card, as `busy` names it. */
export const cardCommand = (act: ManageActionKey | 'open', cardId: BusinessId): string => `${act} ${cardId}`;

/**
 * What the owner does with cards that exist: takes them off the market, back from a review, away, or opens them for editing.
 * `refresh` reads them again. Who has left the page is not led elsewhere.
 */
export function createCardController(refresh: () => void, isShown = () => true) {
  const controller = createRecordController({ read: async () => undefined, fallback: '' });

  /** Leads to the workspace, which shows the active conversation. `said`: what was done with the card before. */
  async function openCard(cardId: BusinessId, said = ''): Promise<void> {
    const conversation = await controller.perform({
      name: cardCommand('open', cardId),
      content: cardId,
      send: (_requestId, { expectSameUser }) => openCardForEditing(cardId, expectSameUser),
      done: (opened) => (opened || !said ? '' : `${said}，可随时点开卡片继续修改。`),
      refused: said ? '请稍后点开卡片重试' : '能力卡编辑会话打开失败，请稍后重试',
      explain: (reason) => (said ? `${said}，但编辑会话没能打开：${reason}` : reason),
      rereads: [],
    });
    if (conversation && isShown()) goTo('/capabilities/publish/chat');
  }

  return {
    ...controller,
    openCard: (cardId: BusinessId) => openCard(cardId),
    async manage(act: ManageActionKey, { id, name }: Pick<CapabilityCard, 'id' | 'name'>): Promise<void> {
      const { label, question, finalAct, send, done, confirms }: ManageAction = manageActions[act];
      const said = `「${name}」${done}`;
      const isDone = await controller.perform({
        name: cardCommand(act, id),
        content: act,
        asks: () => [question, finalAct],
        send: () => send(id).then(() => true),
        find: async () => confirms(await readCard(id)) || undefined,
        done: () => `${said}。`,
        refused: `${label}失败，请刷新后重试`,
        // The answer may have been lost on its way back.
        unconfirmed: (reason) => `${asSentence(reason)}${label}的结果未确认，请以卡片的最新状态为准。`,
      });
      if (isDone && act === 'revise' && isShown()) await openCard(id, said);
      // Also on the way to the workspace: whoever turns back at once is still here.
      refresh();
    },
  };
}

const readCard = (cardId: BusinessId) =>
  capabilityConversationApi.getCapability(cardId).catch((failure: unknown) => {
    if (failure instanceof RequestError && failure.code === 404) return undefined;
    throw failure;
  });

/** Gives the conversation in which the card is edited, or nothing when the user would rather keep an unsaved draft. */
async function openCardForEditing(cardId: BusinessId, expectSameUser: () => void): Promise<CapabilityPublishSession | undefined> {
  const active = await capabilityConversationApi.getActive();
  if (active?.capabilityId === cardId) return active;
  // What was only typed of a new card would not be found again.
  const isOnlyTyped = !capabilityConversationHasContent(active) && isTypedFor(active);
  if (isOnlyTyped && !(await businessDialog.confirm(discardQuestion))) return undefined;
  const draft = active && !active.capabilityId && capabilityConversationHasContent(active) ? active : undefined;
  if (draft && !(await businessDialog.confirm(discardQuestion))) return undefined;
  expectSameUser();
  const opened = await capabilityConversationApi.start({ capabilityId: /^\d{1,15}$/.test(cardId) ? Number(cardId) : cardId });
  // The card can be edited all the same when this fails.
  if (draft) await capabilityConversationApi.abandon(draft.sessionId).catch(() => undefined);
  return opened;
}

const discardQuestion = '你还有一份没保存成能力卡的发布草稿，打开这张能力卡会放弃那份草稿（已保存的能力卡不受影响）。继续吗？';
