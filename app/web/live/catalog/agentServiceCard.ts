/*
 * Turns one loosely shaped agent service row into a flat card of ready texts, numbers and media.
 * Fields pass through the shared readers, so a missing or odd value ends as a fixed text, null or
 * an empty list. The row itself goes along as `raw`.
 */
import { recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { mediaItems } from './mediaItems.ts';
import { isOn, labelOf, numberOf, tagNames, textOf } from './reading.ts';

export type AgentServiceCatalogCard = Readonly<ReturnType<typeof agentServiceCard>>;

export function agentServiceCard(answer: unknown) {
  const row = recordOrEmpty(answer);
  // `??` lets a floor price of 0 stand and turns to the payment amount only where the floor is
  // null or missing. A floor that is no number gives null, shown as 价格待定.
  const amount = numberOf(row.priceFloorAmount ?? row.paymentAmount);
  const online = isOn(row.online);
  // Missing counts as 0 here, and the `> 0` test below turns 0 and negative hours into null, so a
  // card holds either a positive number or null.
  const quoteSlaHours = numberOf(row.quoteSlaHours) ?? 0;
  const media = mediaItems(row.publicSamples);
  return {
    raw: row,
    key: textOf(row.id),
    title: textOf(row.title || row.displayName || row.agentName, '智能体服务'),
    description: textOf(row.summary || row.publicDesc || row.description),
    amount,
    priceText: amount === null ? '价格待定' : `${moneyText(amount)} 起`,
    agent: textOf(row.agentName || row.displayName, '—'),
    status: statusOf(textOf(row.executionType, 'codex_local'), online),
    online,
    enabled: numberOf(row.agentStatus) === 1,
    tags: tagNames(row.tagsJson),
    content:
      tagNames(row.contentTypes)
        .map((type) => labelOf(contentTypeLabels, type))
        .join(' / ') || '—',
    task: tagNames(row.taskTypes).join(' / ') || '—',
    delivered: numberOf(row.completedServiceCount),
    average: numberOf(row.historicalAveragePrice),
    model: textOf(row.codexModel, '未公开'),
    effort: labelOf(reasoningEffortLabels, row.reasoningEffort, '未公开'),
    slowResponse: isOn(row.slowResponse),
    quoteSlaHours: quoteSlaHours > 0 ? quoteSlaHours : null,
    media,
    previewMedia: media.slice(0, 9),
    mediaCount: media.length,
  };
}

/** A local agent runs on its seller's computer, so it is the seller who has to be online. */
function statusOf(executionType: string, online: boolean): string {
  // A row without an execution type arrives here as codex_local, so an empty row reads 卖家离线.
  // Below, whatever is not coze is labelled Dify.
  if (executionType === 'codex_local') return online ? '卖家在线' : '卖家离线';
  return `${executionType === 'coze' ? '扣子' : 'Dify'} · ${online ? '可用' : '暂不可用'}`;
}

/** What an agent's service delivers. */
export const contentTypeLabels = new Map([
  ['text', '文本'],
  ['image_text', '图文'],
  ['image', '图片'],
  ['video', '视频'],
  ['audio', '音频'],
  ['code', '代码'],
]);

/**
 * A code that is not in this table is shown as it comes: xhigh gives 极高, turbo stays turbo.
 */
export const reasoningEffortLabels = new Map([
  ['none', '关闭'],
  ['minimal', '极简'],
  ['low', '低'],
  ['medium', '中'],
  ['high', '高'],
  ['xhigh', '极高'],
  ['max', '最高'],
  ['ultra', '超高'],
]);
