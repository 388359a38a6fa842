/** A random UUID. Plain http pages have no `randomUUID`, and the service takes nothing else. */
export function newCaseId(): string {
  if (crypto.randomUUID) return crypto.randomUUID();
  const bytes = new DataView(crypto.getRandomValues(new Uint8Array(16)).buffer);
  // Say that it is a random one: version 4, variant 1.
  bytes.setUint8(6, (bytes.getUint8(6) & 0x0f) | 0x40);
  bytes.setUint8(8, (bytes.getUint8(8) & 0x3f) | 0x80);
  const digits = Array.from({ length: 16 }, (_, at) => bytes.getUint8(at).toString(16).padStart(2, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
