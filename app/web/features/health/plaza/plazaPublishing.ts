import { healthApi, type PlazaPublishBody } from '#web/features/health/healthApi.ts';
import type { HealthWrite } from '#web/features/health/healthSupport.ts';
import { pickText, type Row } from '#web/shared/api/answerReaders.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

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
