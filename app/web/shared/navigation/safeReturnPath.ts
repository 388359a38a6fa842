const signInPages = /^\/(login|register|forgot-password)(?=[/?#]|$)/;

/** The page to open after sign-in: a path of this window app, never another host and never a sign-in page. */
export function safeReturnPath(value: unknown): string {
  if (typeof value !== 'string' || !/^\/(?!\/)/.test(value) || signInPages.test(value)) return '/messages';
  return [...value].every((character) => character > ' ' && character !== '\\') ? value : '/messages';
}
