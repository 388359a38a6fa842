export interface DialogRequest {
  readonly id: number;
  readonly kind: 'confirm' | 'prompt' | 'alert';
  readonly message: string;
  /** The name under which `keptText` keeps what is typed into a prompt. */
  readonly keptAs: string;
  /** For what cannot be undone: its name, which the dialog has as its title and on its button. Empty for anything else. */
  readonly finalAct: string;
  /** Takes what was entered, or null when the user cancelled. */
  readonly resolve: (entered: string | null) => void;
}

/** Asks the user, one question after the other. Each is cancelled when its page is left or the account changes. */
export const businessDialog = {
  /** `finalAct` names what cannot be undone, such as "退出群聊". */
  confirm: async (message: string, finalAct = '') => (await ask('confirm', message, { finalAct })) !== null,
  /** The typed text is offered again until the caller has sent it and removes it: `keptText(keptAs).remove()`. */
  prompt: (message: string, keptAs: string) => ask('prompt', message, { keptAs }),
  alert: async (message: string) => void (await ask('alert', message)),
};

let requests: readonly DialogRequest[] = [];
let lastId = 0;
const listeners = new Set<() => void>();

/** The request on screen. */
export const shownRequest = () => requests[0];

export function onShownRequest(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Ends the request on screen. One that has ended already, and with it a late click, changes nothing. */
export function finishRequest(request: DialogRequest, entered: string | null): void {
  if (request !== shownRequest()) return;
  setRequests(requests.slice(1));
  request.resolve(entered);
}

export function cancelRequests(): void {
  const cancelled = requests;
  setRequests([]);
  for (const request of cancelled) request.resolve(null);
}

function ask(
  kind: DialogRequest['kind'],
  message: string,
  { keptAs = '', finalAct = '' }: Partial<Pick<DialogRequest, 'keptAs' | 'finalAct'>> = {},
): Promise<string | null> {
  lastId += 1;
  return new Promise((resolve) => setRequests([...requests, { id: lastId, kind, message, keptAs, finalAct, resolve }]));
}

function setRequests(next: readonly DialogRequest[]): void {
  requests = next;
  for (const listener of listeners) listener();
}
