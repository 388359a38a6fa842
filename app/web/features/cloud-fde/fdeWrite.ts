import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import type { Decision, Proof } from '#web/shared/commands/twoSidedController.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { fdeApi } from './fdeApi.ts';

interface FdeWrite<Data> extends Pick<Decision<unknown>, 'question'> {
  /** Below the base. */
  readonly path: string;
  /** What the user has decided on. */
  readonly body: object;
  /**
   * For which version of the record. It is no part of the decision: others move the record on while the outcome is open, and the same
   * decision under a new id would be a second one.
   */
  readonly expectedVersion?: number;
  /** What it was decided on, where the same words on another occasion are another decision. */
  readonly occasion?: unknown;
  /** What is said when it is done; empty where the page shows that beside the button. */
  readonly says?: string;
  readonly onAnswer?: (answer: unknown) => void;
  /**
   * Reads the record where it shows that the service has taken the write. Called when the answer says nothing: the service answers most
   * steps like that, but so does a proxy to a request that never arrived.
   */
  readonly readBack?: () => Promise<Data>;
  /** What it then shows; without it what `confirms` looks for. */
  readonly confirmsAnswered?: (now: Data) => boolean;
}

const unsettled = '提交结果待核实';

/**
 * A decision about a case, a certificate or points, for a controller that `endsWhenRefused`. The version keeps the service from taking it
 * twice. What has no version and costs money stands on `pointsPaymentController.ts`.
 */
export const fdeWrite = <Draft, Data>({
  path,
  body,
  expectedVersion,
  occasion,
  says = '已提交，状态已更新',
  onAnswer,
  readBack,
  confirmsAnswered,
  ...decision
}: FdeWrite<Data> & Proof<Draft, Data>): Decision<Draft, Data> => ({
  ...decision,
  content: [path, body, occasion],
  landed: says,
  async send(requestId) {
    const answer = await fdeApi.write(path, { expectedVersion, ...body, requestId });
    onAnswer?.(answer);
    const message = pickText(recordOrEmpty(answer), 'message');
    if (!message && readBack) {
      const now = await readBack().catch(() => undefined);
      if (!now || !(confirmsAnswered ?? decision.confirms)?.(now)) throw new Error(unsettled);
    }
    return message || says;
  },
});

export const explainFdeFailure = (failure: unknown): string =>
  `${failureText(failure, unsettled).replace(/。$/, '')}；请核对最新状态，填写内容已保留。`;
