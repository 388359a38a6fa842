/** What the assistant asks back before a message may change what was agreed. */
export interface ChatConflict {
  readonly prompt: string;
  readonly choices: readonly { readonly label: string; readonly message: string }[];
}

const number = String.raw`((?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,2})?)`;
const amountPattern = new RegExp(String.raw`[¥￥]\s*${number}|${number}\s*元`, 'g');
const durationPattern = /(?:改为|改成|缩到|缩短到|只给|工期[为是：:]?)\s*([1-9]\d*)\s*天/;

/**
 * Finds messages that would quietly rewrite what was agreed: a condition that is only thought through, and a budget for
 * which several amounts are named. What it offers to send in their place never raises a question itself.
 */
export function detectChatConflict(text: string): ChatConflict | undefined {
  const amounts = [...new Set([...text.matchAll(amountPattern)].map(([, signed, named]) => (signed ?? named ?? '').replaceAll(',', '')))];
  const days = durationPattern.exec(text)?.[1];

  if (/如果|假如|试算|假设/.test(text)) {
    const terms = [amounts.length === 1 && `预算：${amounts[0]}元`, days && `工期：${days}天`].filter(Boolean).join('，');
    if (terms) {
      const prompt = `当前草稿仍按原约定。需要把「${terms}」作为新的需求，重新核对交付方案吗？`;
      return { prompt, choices: [{ label: '采用这次修改', message: terms }] };
    }
    // Without terms it is a requirement like any other: "如果用户未登录，跳转登录页".
    if (amounts.length === 0) return undefined;
    return { prompt: '这是一次条件讨论。请说明希望比较的预算或工期，当前草稿会保留。', choices: [] };
  }
  if (amounts.length > 1 && text.includes('预算') && /报价|上限|还是|冲突/.test(text)) {
    const choices = amounts.map((amount) => ({ label: `¥${amount}`, message: `预算：${amount}元` }));
    return { prompt: '这里出现了不同金额，本次任务的总预算取哪个值？', choices };
  }
  return undefined;
}
