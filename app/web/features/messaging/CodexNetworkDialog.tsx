/** Not built yet: the network settings of Codex. */
export const CodexNetworkDialog = () => null;
