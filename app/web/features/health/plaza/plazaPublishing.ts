import { healthApi, type PlazaPublishBody } from '#web/features/health/healthApi.ts';
import type { HealthWrite } from '#web/features/health/healthSupport.ts';
import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';
import type { SummaryPage } from './summaryPages.ts';

export const plazaTones = [
  { code: 'steady', label: '平实' },
  { code: 'cheerful', label: '轻快' },
  { code: 'gentle', label: '温和' },
] as const;

export type PlazaChoice = Pick<PlazaPublishBody, 'templateCode' | 'toneCode'>;

/** What a publication says; without one, how a new one begins. */
export const choiceOf = (publication: Row = {}): PlazaChoice => ({
  templateCode: pickText(publication, 'templateCode'),
  toneCode: pickText(publication, 'toneCode') || plazaTones[0].code,
});

/** A publication as it is noted down until its outcome is known. */
export const newPublication = (choice: PlazaChoice): HealthWrite => ({ requestId: `health-plaza-${newRequestId()}`, ...choice });

/** Gives what its user is told then. */
export async function sendPublication(publication: HealthWrite): Promise<string> {
  const body = { requestKey: publication.requestId, ...choiceOf(publication), consentGranted: true } as const;
  const { summaryId, idempotentReplay } = await healthApi.publishPlazaSummary(body);
  if (!summaryId) throw new Error('回执缺少摘要标识');
  return idempotentReplay ? '已核对原发布结果，没有重复摘要' : '匿名模板摘要已发布';
}

export const unrevoked = '回执未确认，请刷新公开记录核对';

/** Takes a summary back. `readOwn` reads the newest page of the user's own ones. Gives what its user is told then. */
export async function revokeSummary(id: BusinessId, readOwn: () => Promise<SummaryPage>): Promise<string> {
  await confirmWrite({
    send: () => healthApi.revokePlazaSummary(id),
    readBack: readOwn,
    confirms({ list, total }, isAnswered) {
      const seen = list.find(({ summaryId }) => summaryId === id);
      // Without an answer it may still be public on a further page.
      return seen ? seen.publishStatus !== 'published' : isAnswered || list.length >= total;
    },
    mismatchText: unrevoked,
  });
  return '已撤回，不再公开展示';
}
