import type { ChatMessage } from '#web/features/messaging/chatMessages.ts';
import { imApi } from '#web/features/messaging/imApi.ts';
import type { PrivateAgent } from '#web/features/messaging/runs/privateRuns.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { readScanStatus } from '#web/shared/files/attachmentFetch.ts';
import { attachmentSizeLabel } from '#web/shared/files/attachments.ts';
import type { UploadReceipt } from '#web/shared/files/attachmentUpload.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { CHAT_UPLOAD_MAX_BYTES, uploadChatAttachment } from './chatUpload.ts';
import {
  type ConfirmedMessage,
  confirmedMessages,
  type Draft,
  emptyDraft,
  messageFields,
  readUnsent,
  saysSomething,
  takenBack,
  type Unsent,
} from './draft.ts';
import { withAgentMention } from './mentions.ts';

export interface ComposerState extends Unsent {
  /** The files that are on their way to the service or wait for their turn. */
  readonly uploads: readonly Upload[];
  /** The confirmed messages are on their way. While they are not, they wait for another attempt. */
  readonly sending: boolean;
  /** What is written is being handed to an agent. */
  readonly instructing: boolean;
  readonly error: string;
}

export interface Upload {
  readonly id: number;
  readonly name: string;
  readonly percent: number;
  readonly cancel: () => void;
}

export type Composer = ReturnType<typeof createComposer>;

const composers = new Map<string, Composer>();

/**
 * The composer of a conversation. It stays while the user is elsewhere, with its text and with all that is on its way;
 * what has not been sent also outlasts the window.
 */
export function composerOf(conversationId: string): Composer {
  const owner = currentUserId();
  const key = `${owner}:${conversationId}`;
  const composer = composers.get(key) ?? createComposer(conversationId, owner);
  composers.set(key, composer);
  return composer;
}

/** The files themselves, for as long as this window has them at hand. */
const localFiles = new WeakMap<UploadReceipt, File>();
export const localFileOf = (attachment: UploadReceipt): File | undefined => localFiles.get(attachment);

let uploadCount = 0;

function createComposer(conversationId: string, owner: string | null) {
  const stored = storedRecord('local', `telvaro-message-draft-v1:${owner}:${conversationId}`, readUnsent);
  const { getState, subscribe, update } = createControllerFrame<ComposerState>({
    initial: {
      ...(stored.read() ?? { draft: emptyDraft, outgoing: [] }),
      uploads: [],
      sending: false,
      instructing: false,
      error: '',
    },
    isCurrent: () => true,
  });
  const set = (change: Partial<ComposerState>) => update((state) => ({ ...state, ...change }));
  const arrivalListeners = new Set<() => void>();
  const tellArrival = () => {
    for (const hear of arrivalListeners) hear();
  };
  let uploading: Promise<unknown> = Promise.resolve();

  function keep(change: Partial<Unsent>): void {
    set(change);
    const { draft, outgoing } = getState();
    if (draft.text || draft.attachments.length > 0 || draft.replyTo || outgoing.length > 0) stored.write({ draft, outgoing });
    else stored.remove();
  }

  function edit(change: Partial<Draft>): void {
    const draft = { ...getState().draft, ...change };
    // Who empties the composer has done with the message. The same words typed anew are a new one.
    keep({ draft: draft.text || draft.attachments.length > 0 ? draft : { ...draft, attempt: undefined } });
  }

  /** One after the other, in the order in which they were confirmed: none overtakes one that failed. */
  async function sendOutgoing(): Promise<void> {
    // What was confirmed meanwhile is taken along by the sending that runs.
    if (getState().sending) return;
    set({ sending: true, error: '' });
    try {
      // Of the next account nobody may get what this one has written.
      for (let message = getState().outgoing[0]; message && currentUserId() === owner; message = getState().outgoing[0]) {
        await send(message);
        tellArrival();
      }
    } catch (failure) {
      set({ error: `${failureText(failure, '请求失败')}。保持原内容再次发送将复用同一 clientMessageId。` });
    }
    set({ sending: false });
  }

  async function send(message: ConfirmedMessage): Promise<void> {
    try {
      await imApi.sendMessage(conversationId, { ...messageFields(message), clientMessageId: message.clientMessageId });
    } catch (failure) {
      // Only the answer was lost when the conversation has it.
      if (getState().outgoing.includes(message)) throw failure;
    }
    keep({ outgoing: getState().outgoing.filter((other) => other !== message) });
  }

  /** Gives the name of the file when it is ready to be sent. */
  async function upload(file: File, { id }: Upload, signal: AbortSignal, onError: (text: string) => void): Promise<string | undefined> {
    if (signal.aborted || currentUserId() !== owner) return undefined;
    const setPercent = (percent: number) =>
      set({ uploads: getState().uploads.map((known) => (known.id === id ? { ...known, percent } : known)) });
    try {
      const attachment = await uploadChatAttachment(file, {
        signal,
        onProgress: ({ loaded, total }) => setPercent(total ? Math.round((loaded / total) * 100) : 0),
      });
      if (signal.aborted) return undefined;
      localFiles.set(attachment, file);
      edit({ attachments: [...getState().draft.attachments, attachment] });
      return attachment.originalFilename;
    } catch (failure) {
      if (!signal.aborted) onError(failureText(failure, '上传失败'));
      return undefined;
    }
  }

  return {
    conversationId,
    getState,
    subscribe,
    edit,

    /** Tells each time when the service has taken a message, or an agent an instruction. Returns its stop. */
    onArrival(listener: () => void): () => void {
      arrivalListeners.add(listener);
      return () => void arrivalListeners.delete(listener);
    },

    /** From now on what is written goes to this agent, and to nobody else. */
    selectAgent(agent: PrivateAgent): void {
      edit({ agent, replyTo: undefined, text: withAgentMention(getState().draft.text, agent.displayName) });
    },

    /** Confirms what is written, and sends it after all that was confirmed before. The field is free for the next message at once. */
    async send(): Promise<void> {
      const { draft, outgoing } = getState();
      // Kept before it goes out: the window may be reloaded before the answer comes.
      if (saysSomething(draft)) keep({ draft: emptyDraft, outgoing: [...outgoing, ...confirmedMessages(draft)] });
      await sendOutgoing();
    },

    /** Tries again to send what has failed, and leaves alone what is being written. */
    resend: sendOutgoing,

    /** What stands in the conversation has arrived, though the answer to its sending was lost. */
    recognise(messages: Iterable<Pick<ChatMessage, 'clientMessageId'>>): void {
      const { outgoing, sending } = getState();
      if (outgoing.length === 0) return;
      const arrived = new Set(Array.from(messages, ({ clientMessageId }) => clientMessageId));
      const left = outgoing.filter(({ clientMessageId }) => !arrived.has(clientMessageId));
      if (left.length === outgoing.length) return;
      keep({ outgoing: left });
      if (left.length === 0 && !sending) set({ error: '' });
    },

    /** Puts a message that failed back into the field. */
    takeBack(message: ConfirmedMessage): void {
      const { draft, outgoing, sending } = getState();
      if (!sending) keep({ draft: takenBack(draft, message), outgoing: outgoing.filter((other) => other !== message) });
    },

    /** Hands the text to somebody else than the conversation. It stays when that fails. */
    async deliver(hand: () => Promise<void>): Promise<void> {
      const { draft } = getState();
      set({ instructing: true, error: '' });
      try {
        await hand();
        // What was attached or chosen to be answered meanwhile stays.
        const { replyTo, attachments } = getState().draft;
        keep({ draft: { ...emptyDraft, replyTo, attachments: attachments.filter((file) => !draft.attachments.includes(file)) } });
        tellArrival();
      } finally {
        set({ instructing: false });
      }
    },

    /** Uploads files for the next message, one after the other. Gives the names of those that are ready to be sent. */
    async attach(files: readonly File[]): Promise<readonly string[]> {
      const errors: string[] = [];
      const addError = (text: string) => {
        errors.push(text);
        set({ error: errors.join('；') });
      };
      set({ error: '' });
      const names = files.map((file) => {
        if (file.size > CHAT_UPLOAD_MAX_BYTES) {
          addError(`文件 ${file.name} 为 ${attachmentSizeLabel(file.size)}，超过 ${CHAT_UPLOAD_MAX_BYTES / 1024 ** 2}MB 上限`);
          return undefined;
        }
        const ending = new AbortController();
        uploadCount += 1;
        const own = { id: uploadCount, name: file.name, percent: 0, cancel };
        const leave = () => set({ uploads: getState().uploads.filter(({ id }) => id !== own.id) });
        function cancel() {
          ending.abort();
          leave();
        }
        set({ uploads: [...getState().uploads, own] });
        const onError = (text: string) => addError(files.length > 1 ? `${file.name}：${text}` : text);
        const uploaded = uploading.then(() => upload(file, own, ending.signal, onError)).finally(leave);
        uploading = uploaded;
        return uploaded;
      });
      return (await Promise.all(names)).filter((name) => name !== undefined);
    },

    /** Asks how the scan of an attached file stands. */
    async readScan(attachment: UploadReceipt): Promise<void> {
      const scanStatus = await readScanStatus(attachment.attachmentId);
      if (!scanStatus || scanStatus === attachment.scanStatus) return;
      const file = localFiles.get(attachment);
      const known = { ...attachment, scanStatus };
      if (file) localFiles.set(known, file);
      edit({ attachments: getState().draft.attachments.map((other) => (other === attachment ? known : other)) });
    },
  };
}
