import { asRecord } from '#web/shared/api/answerReaders.ts';
import { type BusinessId, readBusinessId } from '#web/shared/api/businessId.ts';

/** A hint that something changed. It carries no data: who hears it reads again. */
export interface RealtimeSignal {
  readonly type: RealtimeType;
  /** The conversation; of a publish signal the first id that it names. */
  readonly conversationId: BusinessId;
  readonly seq?: BusinessId;
  readonly messageId?: BusinessId;
  readonly topicId?: BusinessId;
  readonly attachmentId?: BusinessId;
  readonly runId?: BusinessId;
  readonly mutation?: string;
  readonly signalType?: string;
  readonly status?: string;
  readonly action?: string;
  readonly bizType?: string;
  readonly sessionId?: BusinessId;
  readonly taskId?: BusinessId;
  readonly capabilityId?: BusinessId;
  readonly postId?: BusinessId;
  readonly turnId?: BusinessId;
  readonly reviewId?: BusinessId;
  readonly state?: string;
  readonly decision?: string;
  readonly fsmState?: string;
  readonly riskLevel?: string;
  readonly publishRevision?: string;
  readonly authoritative?: false;
}

/** The signal of a frame; nothing when the frame holds a field that its type does not know, or a wrong value. */
export function normalizeRealtimeFrame(value: unknown): RealtimeSignal | undefined {
  const frame = asRecord(value);
  const type = realtimeTypes.find((known) => known === frame?.type);
  if (!frame || !type) return undefined;
  const form: FrameForm = frameForms[type];
  if (Object.keys(frame).some((name) => name !== 'type' && !Object.hasOwn(form, name))) return undefined;

  const signal: Record<string, string | false> = {};
  for (const [name, read] of Object.entries(form)) {
    const learned = read(frame[name]);
    if (learned === null) return undefined;
    if (learned !== undefined) signal[name] = learned;
  }
  if (type === 'im.message' && !frame.senderUserId && !frame.senderRole) return undefined;
  const conversationId = signal.conversationId ?? signal.sessionId ?? signal.taskId ?? signal.capabilityId ?? signal.postId;
  return conversationId ? { ...signal, type, conversationId } : undefined;
}

export function parseRealtimeId(value: unknown): BusinessId | undefined {
  const read = readBusinessId(value);
  return 'id' in read ? read.id : undefined;
}

/** What the signal takes over from a field: a value, nothing (`undefined`), or `null` to drop the whole frame. */
type FieldReader = (value: unknown) => string | false | null | undefined;
type FrameForm = Readonly<Record<string, FieldReader>>;

const id: FieldReader = (value) => parseRealtimeId(value) ?? null;
const text =
  (form: RegExp): FieldReader =>
  (value) =>
    typeof value === 'string' && form.test(value.trim()) ? value.trim() : null;
const oneOf =
  (...words: readonly string[]): FieldReader =>
  (value) =>
    words.find((word) => word === value) ?? null;
const isFalse: FieldReader = (value) => (value === false ? value : null);

/** The field has to be valid, but the signal does not take it over. */
const checked =
  (read: FieldReader): FieldReader =>
  (value) =>
    read(value) === null ? null : undefined;
const optional =
  (read: FieldReader): FieldReader =>
  (value) =>
    value === undefined || value === null ? undefined : read(value);

/** A wrong id is left out, and the rest of the frame still counts. */
const idIfValid: FieldReader = parseRealtimeId;
const upTo =
  (length: number): FieldReader =>
  (value) =>
    typeof value === 'string' ? value.slice(0, length) : undefined;
const ignored: FieldReader = () => undefined;

const publishForm = {
  bizType: upTo(24),
  sessionId: idIfValid,
  taskId: idIfValid,
  capabilityId: idIfValid,
  postId: idIfValid,
  turnId: idIfValid,
  reviewId: idIfValid,
  state: upTo(32),
  decision: upTo(32),
  fsmState: upTo(32),
  riskLevel: upTo(16),
  publishRevision: upTo(64),
  rejectReason: ignored,
  errorMessage: ignored,
  nodeCount: ignored,
  readinessScore: ignored,
  readyForSubmit: ignored,
  serverTime: checked(id),
  authoritative: isFalse,
};

/** All that a frame may hold, by its type. */
const frameForms = {
  'im.message': {
    conversationId: id,
    seq: id,
    senderUserId: checked(optional(id)),
    senderRole: checked(optional(oneOf('service_org', ''))),
    clientMessageId: checked(text(/^\P{Cc}{1,64}$/u)),
    serverTime: checked(id),
  },
  'im.message_mutation': {
    conversationId: id,
    messageId: id,
    mutation: oneOf(
      'recall',
      'edit',
      'hide',
      'reaction',
      'saved',
      'unsaved',
      'pin',
      'unpin',
      'moderation_remove',
      'moderation_overturn',
      'collaboration_poll_updated',
      'collaboration_poll_closed',
      'collaboration_checklist_updated',
      'collaboration_checklist_closed',
    ),
    serverTime: checked(id),
  },
  'im.topic_mutation': {
    conversationId: id,
    topicId: id,
    mutation: oneOf(
      'topic_created',
      'topic_policy_updated',
      'topic_notify_updated',
      'topic_legal_hold_submitted',
      'topic_legal_hold_approved',
      'topic_legal_hold_rejected',
      'topic_archived',
      'topic_restored',
      'topic_read_updated',
    ),
    serverTime: checked(id),
    action: oneOf('refetch_topics'),
    authoritative: isFalse,
  },
  'im.attachment_mutation': {
    conversationId: id,
    attachmentId: id,
    mutation: oneOf('media_status_changed', 'media_moderation_updated', 'media_transcode_updated', 'attachment_status_changed'),
    serverTime: checked(id),
    action: oneOf('refetch_attachment'),
    authoritative: isFalse,
  },
  'im.call_signal': {
    conversationId: id,
    callId: checked(text(/^[\w.:-]{8,64}$/)),
    signalType: oneOf('accept', 'answer', 'busy', 'failed', 'hangup', 'ice-candidate', 'media-state', 'offer', 'reject', 'timeout'),
    serverTime: checked(id),
    action: oneOf('fetch_vizid_pending'),
    authoritative: isFalse,
  },
  'im.private_run': {
    conversationId: id,
    runId: id,
    status: (value) => (typeof value === 'string' ? value.trim().slice(0, 24) : ''),
    serverTime: checked(id),
    authoritative: isFalse,
  },
  'publish.turn_done': publishForm,
  'publish.precheck_done': publishForm,
  'publish.generation_stage': publishForm,
  'publish.review_changed': publishForm,
} satisfies Record<string, FrameForm>;

export type RealtimeType = keyof typeof frameForms;

const realtimeTypes = Object.keys(frameForms) as RealtimeType[];
