/** An @ at the end of a text with what was typed of the name so far; not that of an e-mail address. */
const openMention = /@(?!(?<=[\w.+-]@)[\w-]+\.\w)([^@\s]*)$/;

/** What the user has typed of a name behind the last @; nothing when no name is being typed. */
export const typedMention = (text: string): string | undefined => openMention.exec(text)?.[1];

/** Chinese goes on without a blank: behind the whole name the message itself may have begun. */
const restBehind = (name: string, typed = '') => (typed.startsWith(name) ? typed.slice(name.length) : '');

export const withMention = (text: string, name: string): string =>
  `${text.replace(openMention, '')}@${name} ${restBehind(name, typedMention(text))}`;

/** Addresses the text to an agent, in place of whom it was addressed to before. */
export const withAgentMention = (text: string, agentName: string): string =>
  `@${agentName} ${text
    .replace(openMention, (_mention, typed) => restBehind(agentName, typed))
    .replace(/^@(\S*)/, (_mention, typed) => restBehind(agentName, typed))
    .trimStart()}`;
