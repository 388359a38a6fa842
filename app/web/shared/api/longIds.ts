/**
 * Parses an answer so that ids beyond the safe integers keep their digits: such a member value becomes text.
 * Numbers inside lists stay numbers. What is no JSON object or list comes back as it is.
 */
export function parseJsonKeepingLongIds(text: unknown): unknown {
  if (typeof text !== 'string' || !/^\s*[{[]/.test(text)) return text;
  try {
    return JSON.parse(quoteLongIds(text));
  } catch {
    return text;
  }
}

const shortestLongId = 16;

function quoteLongIds(json: string): string {
  const pieces: string[] = [];
  let taken = 0;
  // A run of 16 digits covers one of these positions, so nearly all of the text is never looked at.
  for (let at = shortestLongId - 1; at < json.length; at += shortestLongId) {
    if (!isDigit(json, at)) continue;
    let start = at;
    let end = at + 1;
    while (isDigit(json, start - 1)) start -= 1;
    while (isDigit(json, end)) end += 1;
    if (end - start < shortestLongId || start < taken) continue;
    if (json[start - 1] === '-') start -= 1;
    if (Number.isSafeInteger(Number(json.slice(start, end))) || !isMemberValue(json, start, end, taken)) continue;
    pieces.push(json.slice(taken, start), json.slice(start, end));
    taken = end;
  }
  pieces.push(json.slice(taken));
  return pieces.join('"');
}

/** Whether the digits are a whole member value and no part of a text. `outside` is a position known to be in no text. */
function isMemberValue(json: string, start: number, end: number, outside: number): boolean {
  const colon = skipBlanks(json, start - 1, -1);
  const quote = skipBlanks(json, colon - 1, -1);
  if (json[colon] !== ':' || json[quote] !== '"' || isEscaped(json, quote)) return false;
  if (!',}]'.includes(json[skipBlanks(json, end, 1)] ?? ' ')) return false;
  // A quote behind ordinary text ends it. Behind punctuation it may as well open one, as in {"a": ": 1234567890123456, b"}.
  return !':,[{'.includes(json[skipBlanks(json, quote - 1, -1)] ?? ':') || endsText(json, quote, outside);
}

function endsText(json: string, quote: number, outside: number): boolean {
  let inText = false;
  for (let at = json.indexOf('"', outside); at < quote; at = json.indexOf('"', at + 1)) {
    if (!inText || !isEscaped(json, at)) inText = !inText;
  }
  return inText;
}

function isEscaped(json: string, at: number): boolean {
  let before = at;
  while (json[before - 1] === '\\') before -= 1;
  return (at - before) % 2 === 1;
}

function skipBlanks(json: string, from: number, step: 1 | -1): number {
  let at = from;
  while (' \n\r\t'.includes(json[at] ?? '.')) at += step;
  return at;
}

function isDigit(text: string, at: number): boolean {
  const unit = text.charCodeAt(at);
  return unit >= 48 && unit <= 57;
}
