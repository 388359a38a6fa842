import { userApi } from '#web/shared/account/userApi.ts';
import { pickNumber, pickText, type Row, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { staleSessionError } from '#web/shared/api/requestError.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { moneyText } from '#web/shared/format/text.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What the personal centre tells of the account. */
export interface AccountOverview {
  readonly balance: string;
  readonly level: string;
  /** Empty while nobody has rated the user. */
  readonly rating: string;
  readonly orders: string;
  readonly practice: readonly PracticeEntry[];
  /** Something could not be read the last time. */
  readonly isPartial: boolean;
}

type PracticeEntry = ReturnType<typeof toPracticeEntry>;

const unknown = { balance: '—', level: '—', rating: '—', orders: '—', practice: [] };

/** Each reading stands for itself: in the place of one that fails stays what was seen before. */
export async function readAccountOverview(signal: AbortSignal, seen?: AccountOverview): Promise<AccountOverview> {
  const userId = currentUserId();
  // The sign-in may end while the page opens. Then the second request could not be made, and the first would be left to fail unheard.
  if (!userId) throw staleSessionError();
  const readings = await Promise.allSettled([
    httpClient.get('/app-api/vizid/app/wallet/summary', { signal }).then(toBalance),
    userApi.getReputation(userId).then(toStanding),
    userApi.getPracticeRecords().then(toPractice),
  ]);
  const found = readings.map((reading) => (reading.status === 'fulfilled' ? reading.value : {}));
  return Object.assign({ ...unknown, ...seen, isPartial: readings.some(({ status }) => status === 'rejected') }, ...found);
}

const toBalance = (answer: unknown) => ({ balance: moneyText(pickNumber(recordOrEmpty(answer), 'availableBalance'), '—') });

function toStanding(answer: unknown) {
  const row = recordOrEmpty(answer);
  return { level: pickText(row, 'levelName') || '—', rating: pickText(row, 'ratingAvg'), orders: pickText(row, 'totalOrders') || '—' };
}

const toPractice = (answer: unknown) => ({ practice: readList(answer).map((row) => toPracticeEntry(recordOrEmpty(row))) });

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
