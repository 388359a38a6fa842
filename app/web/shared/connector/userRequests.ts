import { newRequestId } from '#web/shared/session/sessionStore.ts';

/** What a running operation asks the user for. The dialog for it belongs to another module, which takes it up by `useUserRequest`. */
export interface UserRequest {
  readonly id: string;
  /** Ends with the operation that asks. */
  readonly signal: AbortSignal;
  /** The dialog calls it at once. Otherwise the request fails, because no dialog is there. */
  readonly opened: () => void;
  readonly resolve: () => void;
  readonly reject: (reason: Error) => void;
}

export interface CodexLoginRequest extends UserRequest {
  readonly authMode: string;
}

export interface NetworkSettingsRequest extends UserRequest {
  /** Whether a failed operation goes on afterwards. */
  readonly retry: boolean;
}

export const codexLoginEvent = 'telvaro:codex-login-required';
export const networkSettingsEvent = 'telvaro:codex-network-settings';

/** Resolves when Codex is signed in. */
export const requestCodexLogin = (authMode: string, signal: AbortSignal): Promise<void> =>
  requestFromUser(
    codexLoginEvent,
    signal,
    { authMode },
    {
      cancelled: '已取消 Codex 登录，原操作未继续。',
      unheard: 'Codex 登录窗口未加载，请重新打开客户端后重试。',
    },
  );

/** Resolves when the user has saved the settings. */
export const requestNetworkSettings = (signal: AbortSignal, retry = false): Promise<void> =>
  requestFromUser(
    networkSettingsEvent,
    signal,
    { retry },
    {
      cancelled: '已取消网络设置，可在“网络设置”中继续检测。',
      unheard: '网络设置窗口未加载，请重新打开客户端后重试。',
    },
  );

async function requestFromUser(
  event: string,
  signal: AbortSignal,
  question: object,
  texts: { readonly cancelled: string; readonly unheard: string },
): Promise<void> {
  signal.throwIfAborted();
  const settled = new AbortController();
  try {
    await new Promise<void>((resolve, reject) => {
      let isOpened = false;
      const opened = () => {
        isOpened = true;
      };
      signal.addEventListener('abort', () => reject(new Error(texts.cancelled)), { signal: settled.signal });
      const detail: UserRequest = { ...question, id: newRequestId(), signal, opened, resolve, reject };
      window.dispatchEvent(new CustomEvent(event, { detail }));
      if (!isOpened) reject(new Error(texts.unheard));
    });
  } finally {
    settled.abort();
  }
}
