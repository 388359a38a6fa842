/** Gives each window of a test a session storage of its own: what happens next happens in the one that is named. */
export function createTestWindows(): (name: string) => void {
  const kept: Record<string, object> = {};
  let current = 'first';
  return (name) => {
    kept[current] = { ...sessionStorage };
    current = name;
    sessionStorage.clear();
    for (const [key, value] of Object.entries(kept[name] ?? {})) sessionStorage.setItem(key, value);
  };
}
