import { asRecord } from '#web/shared/api/answerReaders.ts';
import type { KeptCommand } from '#web/shared/commands/durableCommand.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { billingApi } from './billingApi.ts';
import { type BillingCommand, isAsWanted, isCommandName, leavesTraces, tracesOf } from './billingCommands.ts';
import { toReviews } from './billingRecords.ts';

/** A command that was sent, or is about to be. The receipt is what the service said. */
export interface OpenCommand extends BillingCommand, KeptCommand<string> {
  /** Empty for the account that the service picks. */
  readonly accountId: string;
  /** What stood in the records before. */
  readonly before: readonly string[];
}

/** What the records of an account show of such commands now. */
export async function readTraces(command: BillingCommand, accountId: string): Promise<readonly string[]> {
  if (!leavesTraces(command)) return [];
  const [home, reviews] = await Promise.all([
    billingApi.home(accountId),
    command.name === 'askOrderReview' ? billingApi.get('/reviews', accountId).then(toReviews) : [],
  ]);
  return tracesOf(command, { home, reviews });
}

/** What this very command has left in the records. One that leaves nothing there ends with its answer, or once all is as it wants. */
export async function findTrace(command: OpenCommand): Promise<string | undefined> {
  const { accountId, before, receipt, requestId } = command;
  if (leavesTraces(command)) return (await readTraces(command, accountId)).find((trace) => !before.includes(trace));
  return receipt ?? (isAsWanted(command, await billingApi.home(accountId)) ? requestId : undefined);
}

export const storedCommand = (actor: string) =>
  storedRecord('local', `telvaro-billing-command-v1:${actor}`, (value) => (isOpenCommand(value) ? value : undefined));

function isOpenCommand(value: unknown): value is OpenCommand {
  const command = asRecord(value);
  const isText = (part: unknown) => typeof part === 'string';
  return (
    command !== undefined &&
    isCommandName(command.name) &&
    [command.accountId, command.requestId, command.title ?? '', command.receipt ?? ''].every(isText) &&
    [command.before, command.of ?? []].every((texts) => Array.isArray(texts) && texts.every(isText)) &&
    asRecord(command.fields ?? {}) !== undefined
  );
}
