/** One JSON record in web storage. `parse` decides whether what was read is still usable. */
export function storedRecord<T>(area: 'local' | 'session', key: string, parse: (value: unknown) => T | undefined) {
  // Asking for the storage itself may already fail.
  const storage = () => (area === 'local' ? localStorage : sessionStorage);
  const succeeds = (change: () => void): boolean => {
    try {
      change();
      return true;
    } catch {
      return false;
    }
  };
  return {
    read(): T | undefined {
      try {
        const text = storage().getItem(key);
        return text === null ? undefined : parse(JSON.parse(text));
      } catch {
        return undefined;
      }
    },
    /** When this gives false, the command whose record it is must not be sent. */
    write: (value: T) => succeeds(() => storage().setItem(key, JSON.stringify(value))),
    remove: () => succeeds(() => storage().removeItem(key)),
  };
}

/** A text that this window alone keeps, also when it is reloaded. */
export const storedText = (key: string) => storedRecord('session', key, (value) => (typeof value === 'string' ? value : undefined));
