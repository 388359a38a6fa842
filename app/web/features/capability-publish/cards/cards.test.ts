import { beforeEach, expect, test, vi } from 'vitest';
import {
  capabilityManageFlags,
  capabilityNote,
  capabilityTermsMissing,
  findCards,
  toCapabilityCard,
  withPackage,
} from '#web/features/capability-publish/capabilityCard.ts';
import { toReviewedObject } from '#web/features/capability-publish/capabilityRecords.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createCardController } from './cardController.ts';

beforeEach(() => {
  saveSignInSession({ accessToken: 'a1', refreshToken: 'r1', userId: '7' });
  history.replaceState(null, '', '/capabilities?view=mine');
});

test.each([
  ['listed', { status: '5', reviewStatus: '2' }, '已发布', ['canRevise', 'canUnpublish']],
  ['approved', { status: 4, reviewStatus: 2 }, '审核通过 · 待发布', ['canRevise']],
  ['taken off to be changed', { status: 1, reviewStatus: 0, reviseFromStatus: 5 }, '草稿', ['canCancelRevise']],
  ['begun', { status: 1, reviewStatus: 0, reviseFromStatus: '' }, '草稿', ['canDelete']],
  ['rejected', { status: 3, reviewStatus: 3 }, '审核驳回', ['canDelete']],
  ['rejected, with an approval that holds', { status: 3, reviewStatus: 3, reviewVerified: '1' }, '审核驳回', []],
  ['under review', { status: 2, reviewStatus: 4 }, '人工审核中', ['canWithdraw']],
  ['approved by its latest review only', { status: 4, latestReviewStatus: 2 }, '审核通过 · 待发布', []],
  ['without a word', {}, '待完善', []],
  ['in a state of its own', { status: '待签约' }, '待签约', []],
])('a card that is %s', (_name, row, standing, offered) => {
  const card = toCapabilityCard(row);
  const flags = Object.entries(capabilityManageFlags(card)).filter(([, isOffered]) => isOffered);
  expect([card.standing, flags.map(([name]) => name)]).toEqual([standing, offered]);
});

test('a card says what keeps it from being booked', () => {
  const listed = { status: 5, reviewStatus: 2, serviceTermsReady: false };
  expect(
    [listed, { ...listed, scopeType: 1 }, { ...listed, serviceTermsReady: undefined }].map(toCapabilityCard).map(capabilityTermsMissing),
  ).toEqual([true, false, false]);
  expect(capabilityNote(toCapabilityCard({ status: 4, reviewStatus: 2 }))).toBe('已过审但不在市场里，点开卡片可重新上架。');
});

test.each([
  [3, '审核驳回'],
  [1, '人工审核中'],
  [undefined, '待完善'],
])('an approved card whose package stands at %s reads %s', (reviewStatus, standing) => {
  const card = toCapabilityCard({ status: 4, reviewStatus: 2, serviceTermsReady: false });
  expect(withPackage(card, reviewStatus ? toReviewedObject({ reviewStatus }) : undefined).standing).toBe(standing);
  expect(capabilityNote(card)).toMatch(/^能力卡已过审，服务包还没有/);
});

test('cards are found by their words and their standing', () => {
  const cards = [
    { id: 31, capabilityId: 44, capabilityName: 'Logo 设计', status: 5 },
    { id: 32, capabilityDesc: '翻译', status: 1 },
  ].map(toCapabilityCard);
  const found = (words: string, standing = 'all') => findCards(cards, words, standing).map(({ number }) => number);
  expect([found(' logo '), found('31'), found('44'), found('', '草稿'), found('logo', '草稿')]).toEqual([['31'], ['31'], [], ['32'], []]);
});

/** A controller on a service that has this active conversation, and on which some paths fail. */
function open(active: object | null, failing = 'nothing') {
  const calls = serve(({ path }) => {
    if (path.endsWith(failing)) return json({ code: 409, msg: '状态已变化' });
    return json({ code: 0, data: path.endsWith('/active') ? active : path.endsWith('/start') ? { sessionId: 9 } : {} });
  });
  const refresh = vi.fn();
  const writes = () => calls.filter(({ method }) => method !== 'GET').map(({ path, body }) => `${path.split('/capability/')[1]} ${body}`);
  return { controller: createCardController(refresh), refresh, writes };
}
const answer = (...answers: boolean[]) => {
  const confirm = vi.spyOn(businessDialog, 'confirm');
  for (const one of answers) confirm.mockResolvedValueOnce(one);
};
const card = { id: '12', name: 'Logo 设计' };
const draft = { sessionId: 4, snapshot: { capabilityName: '还没保存的' } };

test.each([
  ['in its own conversation', { sessionId: 4, capabilityId: 12 }, '12', []],
  ['in a new one', null, '12', ['conversation/start {"capabilityId":12,"sourceChannel":"telvaro-web"}']],
  [
    'by an id that is too long for a number',
    null,
    '1961204882017460002',
    ['conversation/start {"capabilityId":"1961204882017460002","sourceChannel":"telvaro-web"}'],
  ],
  [
    'in place of an unsaved draft',
    draft,
    '12',
    ['conversation/start {"capabilityId":12,"sourceChannel":"telvaro-web"}', 'conversation/4/abandon {}'],
  ],
])('a card is opened %s', async (_name, active, cardId, expected) => {
  answer(true);
  const { controller, writes } = open(active);
  await controller.openCard(cardId);
  expect([writes(), location.pathname]).toEqual([expected, '/capabilities/publish/chat']);
});

test.each([
  ['unpublish', { status: 4 }, '「Logo 设计」已下架，能力卡退出市场。'],
  ['unpublish', { status: 5 }, /下架的结果未确认，请以卡片的最新状态为准。$/],
  ['withdraw', { status: 1 }, '「Logo 设计」已撤回审核，能力卡回到可编辑状态。'],
  ['withdraw', { status: 4 }, /撤回审核的结果未确认/],
  ['delete', undefined, '「Logo 设计」已删除。'],
  ['delete', { status: 1 }, /删除的结果未确认/],
] as const)('after a lost answer to "%s" the card itself tells what became of it: %j', async (act, left, text) => {
  answer(true);
  serve(({ method }) => {
    if (method !== 'GET') throw new TypeError('Failed to fetch');
    return json(left ? { code: 0, data: { id: 12, ...left } } : { code: 404, msg: '能力卡不存在' });
  });
  const controller = createCardController(vi.fn());
  await controller.manage(act, card);
  expect(controller.getState().outcome?.text).toEqual(typeof text === 'string' ? text : expect.stringMatching(text));
});

test('whoever keeps an unsaved draft stays, though the card is already off the market', async () => {
  answer(true, false);
  const { controller, refresh, writes } = open(draft);
  await controller.manage('revise', card);
  expect([writes(), location.pathname, refresh.mock.calls.length]).toEqual([['12/revise {}'], '/capabilities', 1]);
  const text = '「Logo 设计」已退出市场并转为草稿，改完需重新提交审核，可随时点开卡片继续修改。';
  expect(controller.getState().outcome).toMatchObject({ isError: false, text });
});

test('whoever has typed a new card, and saved nothing of it, is asked before another one takes its place', async () => {
  answer(false);
  localStorage.setItem('telvaro-text-v1:7:capability:4', JSON.stringify({ form: { capabilityName: '还没保存的' } }));
  const { controller, writes } = open({ sessionId: 4 });
  await controller.openCard('12');
  expect([writes(), location.pathname]).toEqual([[], '/capabilities']);
});

test.each([
  ['/revise', '状态已变化'],
  ['/start', '「Logo 设计」已退出市场并转为草稿，改完需重新提交审核，但编辑会话没能打开：状态已变化'],
])('a revision that fails at %s says how far it came', async (failing, text) => {
  answer(true);
  const { controller, refresh } = open(null, failing);
  await controller.manage('revise', card);
  expect([controller.getState().outcome, refresh.mock.calls.length]).toEqual([expect.objectContaining({ isError: true, text }), 1]);
});
