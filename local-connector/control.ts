export type CodexMode = 'chatgpt' | 'access_token' | 'api_key';

/** What a demo takes as it is and a test bends. */
export interface Control {
  version: number;
  authRequired: boolean;
  /** How Codex is signed in; null when it is not. */
  codexMode: CodexMode | null;
  /** The failure code of the next call or run that needs Codex. */
  nextFailure: string;
  /** How long each step of a run takes, and a fifth of a sign-in. */
  stepMs: number;
  ignoreShutdown: boolean;
  crash: boolean;
}
