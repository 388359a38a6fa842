/** When a message holds one of the words, the text is put before it, or takes its place when it is a function. */
export type TextRule = readonly [words: readonly string[], text: string | ((message: string) => string)];

/** Says what a message of the service means for the user, by the first rule that fits. Without one the message stands. */
export function textByRules(message: string, rules: readonly TextRule[]): string {
  const [, text = ''] = rules.find(([words]) => words.some((word) => message.includes(word))) ?? [];
  return typeof text === 'function' ? text(message) : text + message;
}
