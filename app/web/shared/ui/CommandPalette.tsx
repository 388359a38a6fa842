/** Not built yet: opens pages and runs quick commands by keyboard. */
export const CommandPalette = () => null;
