import { exactText } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** The id of a session, a task or a template as text; empty where there is none. */
export function checkPublishId(value: unknown): BusinessId | '' {
  const text = exactText(value);
  const isExact = typeof value !== 'number' || Number.isSafeInteger(value);
  if (text && !(isExact && /^[1-9]\d*$/.test(text))) throw new Error('发布编号无效，请重新读取。');
  return text;
}
