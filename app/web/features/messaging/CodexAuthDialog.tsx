/** Not built yet: signs the user in to Codex. */
export const CodexAuthDialog = () => null;
