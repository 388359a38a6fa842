import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { captureSession } from '#web/shared/session/sessionStore.ts';

export interface Asked<Seen> {
  /** What is on the screen, and how it is read again. */
  readonly seen: Seen;
  readonly read: () => Promise<Seen>;
  readonly question: (seen: Seen) => string;
  /** How the question's title and its button call what is done for good. */
  readonly act: (seen: Seen) => string;
  /** Shows that the answer of the user is being followed: the reading takes a while. */
  readonly setBusy: (isBusy: boolean) => void;
}

/** Asks before something is done for good. While the question stands there it may become untrue: then the user is asked the new one. */
export async function confirmShown<Seen>(asked: Asked<Seen>): Promise<boolean> {
  const { seen, read, question, act, setBusy } = asked;
  const isCurrent = captureSession();
  if (!(await businessDialog.confirm(question(seen), act(seen)))) return false;
  try {
    setBusy(true);
    const now = await read().finally(() => setBusy(false));
    if (!isCurrent()) return false;
    return question(now) === question(seen) || (await confirmShown({ ...asked, seen: now }));
  } catch (failure) {
    if (isCurrent()) await businessDialog.alert(failureText(failure, '状态核对失败，请重试'));
    return false;
  }
}
