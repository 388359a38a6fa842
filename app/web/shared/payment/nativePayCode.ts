import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';

/** More than this does not fit into a QR code. */
const codeMaxBytes = 2_953;

/** The text that WeChat scans, out of the pay parameters of an order; empty when there is none that could be drawn. */
export function nativePayCodeUrl(payParams: unknown): string {
  const code = pickText(recordOrEmpty(payParams), 'code_url', 'codeUrl');
  return new TextEncoder().encode(code).length <= codeMaxBytes ? code : '';
}
