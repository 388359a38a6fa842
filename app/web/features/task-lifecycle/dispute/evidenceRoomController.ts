import type { BusinessId } from '#web/shared/api/businessId.ts';
import { disputeApi } from '#web/shared/api/disputeApi.ts';
import { isAsSent } from '#web/shared/commands/isAsSent.ts';
import { createRecordController } from '#web/shared/commands/recordController.ts';
import { type TextRule, textByRules } from '#web/shared/format/textByRules.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { canWithdraw, type DisputeEvidence, isEvidenceAddress, stageOf, toDispute } from './disputeRecord.ts';

export interface EvidenceDraft {
  readonly address: string;
  readonly description: string;
  readonly type: string;
}

export const longestDescription = 512;

/** Where both sides of a dispute bring their evidence, and read what the platform makes of it. */
export function createEvidenceRoomController(disputeId: BusinessId) {
  const actor = currentUserId() ?? '';
  async function read(signal?: AbortSignal) {
    if (!disputeId) throw new Error('争议 ID 缺失，无法读取证据室。');
    return toDispute(await disputeApi.getDispute(disputeId, { signal }));
  }
  const controller = createRecordController({
    read,
    fallback: '争议证据室请求失败',
    explain: (message) => textByRules(message, roomRefusals),
  });

  return {
    ...controller,

    /** `onTaken`: the evidence stands in the room, and need not be written again. */
    async addEvidence({ address, description, type }: EvidenceDraft, onTaken: () => void): Promise<void> {
      const { data } = controller.getState();
      const fault = !data || !stageOf(data).isOpen ? closedText : faultOf(address, description);
      if (fault) return controller.showProblem('evidence', fault);
      const body = { fileUrl: address.trim(), description: description.trim() || undefined, evidenceType: type };
      const earlier = new Set(data?.evidence.map(({ id }) => id));
      // The other side may bring the same file, and say something else of it.
      const isOwn = ({ id, address: fileUrl, title: description, type: evidenceType }: DisputeEvidence) =>
        !earlier.has(id) && isAsSent(body, { fileUrl, description, evidenceType });
      await controller.perform({
        name: 'evidence',
        content: body,
        send: (requestId) => disputeApi.uploadDisputeEvidence(disputeId, body, requestId),
        find: async () => (await read()).evidence.find(isOwn),
        done() {
          onTaken();
          return '补充证据已写入证据室。';
        },
        refused: '补充证据写入失败',
        explain: (message) => textByRules(message, evidenceRefusals),
        unconfirmed: (reason) => `${reason} 当前写入结果不确定，请先刷新证据清单核对，避免重复提交同一证据。`,
        // The service knows the same material by its content, and the user looks through the list first.
        keepsId: false,
        rereads: ['done'],
      });
    },

    async withdraw(): Promise<void> {
      const { data } = controller.getState();
      if (!data || !canWithdraw(data, actor)) return;
      await controller.perform({
        name: 'withdraw',
        content: { disputeId, action: 'withdraw' },
        send: (requestId) => disputeApi.withdrawDispute(disputeId, requestId),
        find: async () => ((await read()).state === 'withdrawn' ? {} : undefined),
        done: () => `撤回结果已由服务端确认；${data.kind === 'appointment' ? '预约' : '任务和节点'}会恢复到争议创建前的合法状态。`,
        refused: '争议证据室请求失败',
        unconfirmed: (reason) => `${reason} 撤回结果未确认；再次点击不会重复撤回。`,
      });
    },
  };
}

const closedText = '当前争议阶段已结束证据追加，不能继续提交。';

function faultOf(address: string, description: string): string {
  if (!isEvidenceAddress(address)) return '请输入完整的 http:// 或 https:// 证据地址，且地址中不能包含空格。';
  return description.trim().length > longestDescription ? `证据说明不能超过 ${longestDescription} 个字符。` : '';
}

const roomRefusals: readonly TextRule[] = [
  [['无权', '访问'], '争议参与方门禁未通过：'],
  [['撤诉', '撤回', '状态'], '当前争议阶段不允许撤回：'],
  [['不存在'], '争议记录不存在：'],
];

const evidenceRefusals: readonly TextRule[] = [
  [['http', 'https', 'URL', '地址'], '证据地址无效：'],
  [['512', '说明'], '证据说明不符合要求：'],
  [['参与方', '无权', '访问'], '参与方门禁未通过：'],
  [['结束', '状态', '追加'], '当前争议阶段不可补证：'],
  // Every other one.
  [[''], '补充证据未写入：'],
];
