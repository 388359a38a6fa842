/** Hands a file to the user as a download of this name. */
export function saveBytes(bytes: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(bytes);
  link.download = name;
  link.click();
  // The browser begins to read only after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 4_000);
}
