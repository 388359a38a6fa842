import type { Core, Family } from '#local-service/core/family.ts';
import { type Fields, fieldsOf } from '#local-service/core/fields.ts';
import { refuse } from '#local-service/core/refusal.ts';
import type { User } from '#local-service/core/users.ts';

/** `act(linMu, 'POST health/assessment/submit', {…})` does what the user's client would do, and gives the answer's data. */
export type Act = (person: User, request: `${'GET' | 'POST'} ${string}`, sent?: Readonly<Record<string, unknown>>) => Fields;

/** Lets the people of the demo act, through the endpoints of these families. */
export function handOf({ users, newId }: Core, families: readonly Family[]): Act {
  const routes = families
    .flatMap(({ endpoints }) => Object.entries(endpoints))
    .map(([name, endpoint]) => ({ pattern: new RegExp(`^${name.replaceAll(/:(\w+)/g, '(?<$1>[^/]+)')}$`), endpoint }));

  return (person, request, sent = {}) => {
    const user = users.get(person.id) ?? refuse(404, '用户不存在');
    for (const { pattern, endpoint } of routes) {
      const path = pattern.exec(request);
      if (!path) continue;
      const answer = typeof endpoint === 'function' ? endpoint : endpoint.answer;
      const fields = fieldsOf(sent);
      const requestId = String(newId());
      const data = answer({
        user,
        path: fieldsOf({ ...path.groups }),
        query: fields,
        body: fields,
        requestId,
        accessToken: '',
        headers: new Headers(),
      });
      return fieldsOf(Object(data));
    }
    throw new Error(`No family of the demo answers ${request}.`);
  };
}
