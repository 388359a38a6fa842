/**
 * Parses an answer so that ids too long for a number keep their digits: as the value of a field they become text. Numbers inside lists stay
 * numbers. What is no JSON object or list comes back as it is.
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
  // Looks only at every 16th character: a run of 16 digits covers one of these, and also the one 8 before or after it.
  for (let at = shortestLongId - 1; at < json.length; at += shortestLongId) {
    if (!isDigit(json, at) || !(isDigit(json, at - 8) || isDigit(json, at + 8))) continue;
    let start = at;
    let end = at + 1;
    while (isDigit(json, start - 1)) start -= 1;
    while (isDigit(json, end)) end += 1;
    if (end - start < shortestLongId || start < taken) continue;
    const isExact = end - start === shortestLongId && Number.isSafeInteger(Number(json.slice(start, end)));
    if (json.charCodeAt(start - 1) === minus) start -= 1;
    if (isExact || !isMemberValue(json, start, end, taken)) continue;
    pieces.push(json.slice(taken, start), json.slice(start, end));
    taken = end;
  }
  if (taken === 0) return json;
  pieces.push(json.slice(taken));
  return pieces.join('"');
}

const [quote, minus, colon, backslash] = ['"', '-', ':', '\\'].map((character) => character.charCodeAt(0));

/** Whether the digits are a whole member value and no part of a text. `outside` is a position known to be in no text. */
function isMemberValue(json: string, start: number, end: number, outside: number): boolean {
  const colonAt = skipBlanks(json, start - 1, -1);
  const quoteAt = skipBlanks(json, colonAt - 1, -1);
  if (json.charCodeAt(colonAt) !== colon || json.charCodeAt(quoteAt) !== quote || isEscaped(json, quoteAt)) return false;
  if (!',}]'.includes(json.charAt(skipBlanks(json, end, 1)) || ' ')) return false;
  // A quote behind ordinary text ends it. Behind punctuation it may as well open one, as in {"a": ": 1234567890123456, b"}.
  return !':,[{'.includes(json.charAt(skipBlanks(json, quoteAt - 1, -1)) || ':') || endsText(json, quoteAt, outside);
}

function endsText(json: string, quoteAt: number, outside: number): boolean {
  let inText = false;
  for (let at = json.indexOf('"', outside); at < quoteAt; at = json.indexOf('"', at + 1)) {
    if (!inText || !isEscaped(json, at)) inText = !inText;
  }
  return inText;
}

function isEscaped(json: string, at: number): boolean {
  let before = at;
  while (json.charCodeAt(before - 1) === backslash) before -= 1;
  return (at - before) % 2 === 1;
}

function skipBlanks(json: string, from: number, step: 1 | -1): number {
  let at = from;
  // Among the characters that JSON allows between its parts, only blanks are this low.
  while (json.charCodeAt(at) <= 32) at += step;
  return at;
}

function isDigit(text: string, at: number): boolean {
  const unit = text.charCodeAt(at);
  return unit >= 48 && unit <= 57;
}
