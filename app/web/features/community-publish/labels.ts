import { stateInWords } from '#web/shared/format/statusLabels.ts';
/** Begins the element codes of the composer's controls. */
export const track = 'pages/CommunityPublishPage';

export const postStatusLabels = new Map([
  ['draft', '草稿'],
  ['pending_review', '等待人工审核'],
  ['rejected', '已退回，可修改重提'],
  ['published', '已审核通过'],
]);

export const reviewStatusLabels = new Map([
  ['approved', '审核通过'],
  ['rejected', '已退回'],
  ['withdrawn', '已撤回'],
]);

export const labelIn = (labels: ReadonlyMap<string, string>, word: string) => labels.get(word) ?? stateInWords(word, '');

export const noReasonGiven = '请根据审核意见调整表述与合规细节。';
