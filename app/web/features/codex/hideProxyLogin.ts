/** A proxy's address may hold a user name and a password. They go to the connector and stand on no screen and in no copied text. */

const mask = '***';

/** All before the last @ of an address, which begins after its scheme or with the text. */
const login = /(?<=\/\/)\S*(?=@)|^(?!\S*\/\/)\S*(?=@)/g;

export const hideProxyLogin = (text: string): string => text.replace(login, mask);

/** What the user sees and edits, with the login of the original address put back where it is still hidden. */
export const restoreProxyLogin = (shown: string, original: string): string =>
  shown.replace(`${mask}@`, () => `${original.match(login)?.[0] ?? mask}@`);
