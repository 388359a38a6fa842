import { pickText, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { payloadSignature } from '#web/shared/commands/requestKeys.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { newRequestId } from '#web/shared/session/sessionStore.ts';

/** A comment that is being written, until it is known to have reached the service. */
export interface CommentDraft {
  readonly text: string;
  readonly replyTo?: ReplyTarget | undefined;
  readonly attempt?: CommentAttempt | undefined;
}

export interface ReplyTarget {
  readonly id: string;
  readonly name: string;
}

/** The same text to the same person is the same comment. */
export interface CommentAttempt {
  readonly signature: string;
  readonly requestId: string;
  /** The equal comments that its writer had before; undefined until they were looked up. */
  readonly earlier?: readonly string[] | undefined;
  /** It was sent, and nobody knows what became of it. */
  readonly isOpen: boolean;
}

export const emptyDraft: CommentDraft = { text: '' };

export const storedCommentDraft = (userId: string | null, postId: string) =>
  storedRecord('local', `telvaro-comment-draft-v1:${userId}:${postId}`, toDraft);

function toDraft(value: unknown): CommentDraft | undefined {
  const { text, replyTo, attempt } = recordOrEmpty(value);
  if (typeof text !== 'string') return undefined;
  return { text, replyTo: toReplyTarget(replyTo), attempt: toAttempt(attempt) };
}

function toReplyTarget(value: unknown): ReplyTarget | undefined {
  const target = recordOrEmpty(value);
  const [id, name] = [pickText(target, 'id'), pickText(target, 'name')];
  return id ? { id, name } : undefined;
}

function toAttempt(value: unknown): CommentAttempt | undefined {
  const { signature, requestId, earlier, isOpen } = recordOrEmpty(value);
  if (typeof signature !== 'string' || typeof requestId !== 'string') return undefined;
  return { signature, requestId, earlier: Array.isArray(earlier) ? earlier.map(String) : undefined, isOpen: isOpen === true };
}

/** The attempt at a comment that is begun, or gone on with when it is the same as before. */
export function attemptAt({ replyTo, attempt }: CommentDraft, content: string): CommentAttempt {
  const signature = payloadSignature({ content, parentId: replyTo?.id });
  return attempt?.signature === signature ? attempt : { signature, requestId: newRequestId(), isOpen: false };
}
