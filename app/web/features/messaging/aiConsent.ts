import { pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** A purpose for which the user has let an AI read messages. */
export type AiConsentPurpose = Readonly<ReturnType<typeof toPurpose>>;

/** The purposes that are granted, or were until the model or its description changed. */
export const toAiConsentPurposes = (answer: unknown): readonly AiConsentPurpose[] =>
  Object.values(recordOrEmpty(answer).purposes ?? {})
    .map(recordOrEmpty)
    .filter((row) => row.granted || row.requiresReconsent)
    .map(toPurpose)
    .filter(({ purposeCode }) => purposeCode);

function toPurpose(row: Row) {
  const scopeType: keyof typeof grantedLabels = row.scopeType === 'conversation' ? 'conversation' : 'user';
  return {
    purposeCode: pickText(row, 'purposeCode'),
    label: pickText(row, 'label', 'purposeCode') || 'AI 用途',
    scopeType,
    conversationId: pickText(row, 'conversationId'),
    stateLabel: row.granted ? grantedLabels[scopeType] : '授权已失效（模型或说明已变更），可撤回授权记录',
  };
}

const grantedLabels = { conversation: '仅对单个会话生效', user: '对全部会话生效' };
