import { writeJson } from './json.ts';
import { refuse } from './refusal.ts';

/** Lets a write that comes again with its request id take effect once, and answers it as it was answered first. */
export function createLedger() {
  const entries = new Map<string, { readonly payload: string; readonly answer: Promise<string | Response> }>();

  return async function once(key: string, content: unknown, write: () => Promise<string | Response>) {
    const payload = writeJson(inOrder(content));
    const entry = entries.get(key);
    if (entry && entry.payload !== payload) refuse(409, '同一请求编号不能用于不同的内容');
    if (entry) return entry.answer;

    const answer = write();
    entries.set(key, { payload, answer });
    const forget = () => entries.delete(key);
    // A refused write had no effect and may be sent again under its id; a stream cannot be sent twice.
    answer.then((sent) => sent instanceof Response && forget(), forget);
    return answer;
  };
}

/** The same fields in another order are the same payload. */
function inOrder(value: unknown): unknown {
  if (value instanceof File) return [value.name, value.size];
  if (Array.isArray(value)) return value.map(inOrder);
  if (typeof value !== 'object' || value === null) return value;
  return Object.entries(value)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, member]) => [name, inOrder(member)]);
}
