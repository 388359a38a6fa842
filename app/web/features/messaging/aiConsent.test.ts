import { expect, test } from 'vitest';
import { toAiConsentPurposes } from './aiConsent.ts';

test('purposes are listed while they are granted or wait to be granted again', () => {
  const purposes = toAiConsentPurposes({
    purposes: {
      summary: { purposeCode: 'summary', label: '会话摘要', granted: true, scopeType: 'conversation', conversationId: 5 },
      draft: { purposeCode: 'draft', granted: true },
      search: { purposeCode: 'search', granted: false, requiresReconsent: true },
      never: { purposeCode: 'never', granted: false },
      nameless: { granted: true },
    },
  });
  expect(purposes.map(({ label, scopeType, conversationId, stateLabel }) => [label, scopeType, conversationId, stateLabel])).toEqual([
    ['会话摘要', 'conversation', '5', '仅对单个会话生效'],
    ['draft', 'user', '', '对全部会话生效'],
    ['search', 'user', '', '授权已失效（模型或说明已变更），可撤回授权记录'],
  ]);
});
