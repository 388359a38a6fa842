import { onAccountChange } from './accountWatch.ts';
import { currentUserId } from './sessionStore.ts';

interface CachedValue {
  readonly value: unknown;
  readonly expiresAt: number;
}

const values = new Map<string, CachedValue>();
const loads = new Map<string, Promise<unknown>>();
let watching = false;

/** One answer for all who ask within its lifetime, and one load for all who ask at once. Never shared between accounts. */
export function cachedForAccount<T>(key: string, load: () => Promise<T>, ttlMs = 15_000): Promise<T> {
  watchAccount();
  const fullKey = `${currentUserId() ?? ''}::${key}`;
  const cached = values.get(fullKey);
  if (cached && cached.expiresAt > Date.now()) return Promise.resolve(cached.value as T);
  const running = loads.get(fullKey);
  if (running) return running as Promise<T>;

  const started: Promise<T> = load()
    .then((value) => {
      // An account change or an invalidation has taken this load off the list: its answer is old.
      if (ttlMs > 0 && loads.get(fullKey) === started) values.set(fullKey, { value, expiresAt: Date.now() + ttlMs });
      return value;
    })
    .finally(() => {
      if (loads.get(fullKey) === started) loads.delete(fullKey);
    });
  loads.set(fullKey, started);
  return started;
}

/** Forgets what is kept, or on its way, under keys with this beginning. */
export function invalidateAccountCache(prefix: string): void {
  for (const entries of [values, loads]) {
    for (const fullKey of entries.keys()) {
      if (fullKey.slice(fullKey.indexOf('::') + 2).startsWith(prefix)) entries.delete(fullKey);
    }
  }
}

function watchAccount(): void {
  if (watching) return;
  watching = true;
  onAccountChange(
    () => {
      values.clear();
      loads.clear();
    },
    { everyClear: true },
  );
}
