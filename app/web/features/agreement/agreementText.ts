/** Not an address in angle brackets, as Markdown has them. */
const htmlTag = /<\/?[a-z][\w-]*([\s/][^>]*)?>/gi;
/** What a text in HTML is made of. Markdown, too, may have a tag here and there. */
const htmlBlock = /<(p|div|h[1-6]|[uo]l|table|section|article|blockquote|body)[\s>]/i;
const startsAsHtml = /^\s*<[a-z!]/i;
const cellEnd = /<\/t[dh]\s*>\s*(?=<t[dh][\s>])/gi;
const lineEnd = /<br\s*\/?>|<\/(?:p|div|li|h[1-6]|section|article|tr|blockquote)\s*>/gi;

const cellGap = '\u3000';

/** The lines of a Markdown text that are more than text. */
const agreementLineRules = {
  comment: /^\s*<!--.*-->\s*$/,
  horizontalRule: /^\s*([-*_])(\s*\1){2,}\s*$/,
  tableSeparator: /^(?=.*(?:\||-{3}))\s*\|?\s*:?-+:?\s*(\|\s*:?-+:?\s*)*\|?\s*$/,
  heading: /^\s{0,3}#{1,6}\s+(.*?)\s*#*\s*$/,
  quote: /^\s*>\s?/,
  tableRow: /^\s*\|(.*)\|\s*$/,
};

/** An agreement to read. The service keeps it as HTML or as Markdown. */
export function agreementTextToPlain(content: string): string {
  const text = content.replace(/\r\n?/g, '\n');
  const lines = text.replace(cellEnd, cellGap).replace(lineEnd, '\n');
  if (!htmlBlock.test(text)) return agreementMarkdownToPlain(lines.replace(htmlTag, ''));
  // A document made this way runs no script and loads nothing.
  const { body } = new DOMParser().parseFromString(lines, 'text/html');
  return startsAsHtml.test(text) ? foldBlankLines(body.textContent) : agreementMarkdownToPlain(body.textContent);
}

export const agreementMarkdownToPlain = (text: string): string => foldBlankLines(text.split('\n').flatMap(plainLine).join('\n'));

function plainLine(line: string): string | [] {
  const rules = agreementLineRules;
  if (rules.horizontalRule.test(line)) return '';
  if (rules.comment.test(line) || rules.tableSeparator.test(line)) return [];
  return line
    .replace(rules.heading, '$1')
    .replace(rules.quote, '')
    .replace(rules.tableRow, (_row, cells: string) =>
      cells
        .split('|')
        .map((cell) => cell.trim())
        .filter(Boolean)
        .join(cellGap),
    )
    .replace(/\*\*(.+?)\*\*|__(.+?)__|`(.+?)`/g, '$1$2$3');
}

const foldBlankLines = (text: string) => text.replace(/\n{3,}/g, '\n\n').trim();
