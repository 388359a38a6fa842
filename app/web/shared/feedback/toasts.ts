export interface Toast {
  readonly id: number;
  readonly message: string;
  readonly tone: 'info' | 'success' | 'warning' | 'error';
  /** It stays at least this long. */
  readonly leastMs: number;
  /** The page where the user can do something about it. */
  readonly link?: { readonly to: string; readonly label: string } | undefined;
}

const listeners = new Set<(toast: Toast) => void>();
let lastId = 0;

/** A short message that disappears by itself. An error that the user has to act on also needs a place that stays. */
export function showToast(message: string | null | undefined, tone: Toast['tone'] = 'info', leastMs = 0, link?: Toast['link']): void {
  const text = String(message ?? '').trim();
  if (!text) return;
  lastId += 1;
  for (const listener of listeners) listener({ id: lastId, message: text, tone, leastMs, link });
}

export function onToast(listener: (toast: Toast) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
