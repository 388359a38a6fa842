import type { WalletSummary } from '#web/features/wallet/walletApi.ts';
import { userApi } from '#web/shared/account/userApi.ts';
import { readPage } from '#web/shared/api/answerReaders.ts';
import { toReputation } from './practiceRecords.ts';

/** What other features know of the account. */
export interface AccountReaders {
  readonly readWallet: () => Promise<WalletSummary>;
  readonly countAppointments: (signal: AbortSignal) => Promise<number>;
}

/** How the account stands. Each figure is read for itself: one that cannot be read is missing. */
export async function readAccountStanding(userId: string, { readWallet, countAppointments }: AccountReaders, signal: AbortSignal) {
  const [reputation, wallet, appointments, favorites, unread] = await Promise.all([
    userId ? orNone(userApi.getReputation(userId).then(toReputation)) : undefined,
    orNone(readWallet()),
    orNone(countAppointments(signal)),
    orNone(userApi.getCapabilityFavorites().then(readPage((row) => row))),
    orNone(userApi.getUnreadCount()),
  ]);
  return { reputation, wallet, appointments, favorites: favorites?.total, unread: unread ?? 0 };
}

const orNone = <T>(reading: Promise<T>): Promise<T | undefined> => reading.catch(() => undefined);
