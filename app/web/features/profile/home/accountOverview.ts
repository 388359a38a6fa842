import { userApi } from '#web/shared/account/userApi.ts';
import { pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What the personal centre tells of the account. Figures that are not known are "—". */
export type AccountOverview = Awaited<ReturnType<typeof readAccountOverview>>;

/** Each reading stands for itself: what did arrive is shown. */
export async function readAccountOverview(signal: AbortSignal) {
  const [wallet, reputation, practice] = await Promise.allSettled([
    httpClient.get('/app-api/vizid/app/wallet/summary', { signal }),
    userApi.getReputation(currentUserId() ?? ''),
    userApi.getPracticeRecords(),
  ]);
  const answerOf = (reading: PromiseSettledResult<unknown>) => (reading.status === 'fulfilled' ? reading.value : undefined);
  const standing = recordOrEmpty(answerOf(reputation));
  return {
    balance: moneyText(pickNumber(recordOrEmpty(answerOf(wallet)), 'availableBalance'), '—'),
    level: pickText(standing, 'levelName') || '—',
    rating: pickText(standing, 'ratingAvg'),
    orders: pickText(standing, 'totalOrders') || '—',
    practice: readList(answerOf(practice)).map((row) => toPracticeEntry(recordOrEmpty(row))),
    isPartial: [wallet, reputation, practice].some(({ status }) => status === 'rejected'),
  };
}

/** Nobody's account, to show the design of the page. */
export const sampleAccount = {
  profile: { nickname: '设计样例', bio: '专注产品设计与协作', userId: '10086', timezone: 'Asia/Shanghai' },
  overview: { balance: '¥0', level: '—', rating: '', orders: '0', practice: [], isPartial: false } satisfies AccountOverview,
};

const toPracticeEntry = (row: Row) => ({
  id: pickText(row, 'id'),
  title: pickText(row, 'practiceTitle', 'nodeTitle', 'taskTitle') || '实践记录',
  time: timeText(pickText(row, 'passedTime', 'createTime'), ''),
});
