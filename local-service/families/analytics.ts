import { anyone, type Endpoints } from '#local-service/core/family.ts';

export function analytics() {
  const events: unknown[] = [];
  const endpoints: Endpoints = {
    'POST analytics/batch': anyone(({ body }) => {
      events.push(...body.records('events').map((event) => event.values));
    }),
  };
  return { endpoints, state: { events } };
}
