import { RequestError } from '#web/shared/api/requestError.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { asSentence } from '#web/shared/format/text.ts';

/** Why the service refused a command of the publisher's. Whoever shows it for a 409 reads the task again. */
export function commandErrorText(failure: unknown, label: string): string {
  const message = failureText(failure, `${label}请求失败`);
  return failure instanceof RequestError && failure.code === 409
    ? `${label}未生效：${asSentence(message)}页面状态已刷新，请按最新状态重试。`
    : `${label}未完成：${message}`;
}
