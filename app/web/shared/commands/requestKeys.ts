import { newRequestId } from '#web/shared/session/sessionStore.ts';

/** The same text for the same content, whatever the order of its fields, and whether an absent one is left out or `undefined`. */
export const payloadSignature = (value: unknown): string =>
  JSON.stringify(value, (_name, part) => (isPlainRecord(part) ? sortedFields(part) : part));

/**
 * Request ids of commands that may be sent again: one id for one payload until its outcome is known.
 * Each slot keeps its own; a changed payload gets a new id.
 */
export function createRequestKeys(make: () => string = newRequestId) {
  const kept = new Map<string, { readonly signature: string; readonly id: string }>();
  return {
    keyFor(signature: string, slot = ''): string {
      const known = kept.get(slot);
      if (known?.signature === signature) return known.id;
      const id = make();
      kept.set(slot, { signature, id });
      return id;
    },
    drop: (slot = '') => void kept.delete(slot),
  };
}

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const sortedFields = (record: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(record).sort(([one], [other]) => one.localeCompare(other)));
