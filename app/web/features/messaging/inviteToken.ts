/** In a link the token has a name, and other long values stand beside it. */
const named = /[?&#](?:token|inviteToken)=([A-Za-z0-9]{32,256})(?![A-Za-z0-9])/;
const standingAlone = /(?<![A-Za-z0-9])[A-Za-z0-9]{32,256}(?![A-Za-z0-9])/;

const withoutBlanks = (text: string) => text.replace(/\s/g, '');

/**
 * The invite token in a pasted text; empty when there is none. Blanks are taken out only when no token stands alone
 * between them, for else the words around a token would become part of it.
 */
export const findInviteToken = (text: string): string =>
  (named.exec(text) ?? named.exec(withoutBlanks(text)))?.[1] ??
  (standingAlone.exec(text) ?? standingAlone.exec(withoutBlanks(text)))?.[0] ??
  '';

/** Also takes a token that is grown together with other letters. */
export const extractInviteToken = (text = ''): string =>
  findInviteToken(text) || (/[A-Za-z0-9]{32,256}/.exec(withoutBlanks(text))?.[0] ?? '');
