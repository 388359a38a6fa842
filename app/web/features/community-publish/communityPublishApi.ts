import { type PublishReadiness, toPublishReadiness } from '#web/features/ai-publish/publishGuidance.ts';
import { pickText, readList, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { readTurnStream, type TurnOptions, type TurnOutcome } from '#web/shared/api/assistantTurn.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';
import { uploadFile } from '#web/shared/files/attachmentUpload.ts';
import { withoutPhotoMetadata } from '#web/shared/files/withoutPhotoMetadata.ts';
import {
  addressIn,
  type CommunityPostForm,
  checkCommunityAttachment,
  communityPostLimits,
  requireAttachmentUrl,
  requireBusinessId,
} from './postForm.ts';
import { type CommunityPublishSession, checkCommunitySessionReceipt, guidanceFor, type PostRevision, toReviews } from './publishSession.ts';

/** What the assistant cannot see in the form itself. */
export interface PostSurroundings {
  readonly refProjectTitle: string;
  readonly refCapabilityTitle: string;
  readonly attachmentSummary: string;
}

/** What the author tells the assistant. */
export interface CommunityTurnRequest {
  readonly clientTurnId: string;
  readonly content: string;
  readonly immediate: boolean;
  readonly action?: string | undefined;
  readonly patch: CommunityPostForm;
  readonly metadata: PostSurroundings;
}

/** How a turn came out. */
export interface CommunityTurn extends TurnOutcome {
  readonly session?: CommunityPublishSession | undefined;
  readonly readiness?: PublishReadiness | undefined;
}

/** Something that a post can be about. */
export type CommunityReferenceOption = Readonly<ReturnType<typeof toReferenceOption>>;
export type CommunityMyPostRow = Readonly<ReturnType<typeof toMyPostRow>>;

export type ReferenceKind = 'task' | 'capability';

const community = '/app-api/vizid/app/community';
const flow = `${community}/publish-flow`;
const session = (sessionId: BusinessId) => `${flow}/session/${requireBusinessId(sessionId)}`;
const turn = (sessionId: BusinessId, turnId: string) => `${session(sessionId)}/turns/${requireBusinessId(turnId)}`;
const versionsOf = ({ sessionVersion, postVersion }: PostRevision) => ({ sessionVersion, postVersion });

/** What the service offers for writing posts. An account has one session for it at a time. */
export const communityPublishApi = {
  getActive: (signal?: AbortSignal) =>
    httpClient.get(`${flow}/active`, { signal }).then((answer) => (answer ? checkCommunitySessionReceipt(answer) : undefined)),
  /** Gives the active session, one for the given post, or a new one. */
  ensure: async ({ postId, reset }: { readonly postId?: BusinessId | undefined; readonly reset?: boolean }, signal?: AbortSignal) => {
    const fields = { sourceChannel: 'telvaro-web', postId: postId && requireBusinessId(postId), reset };
    return checkCommunitySessionReceipt(await httpClient.post(`${flow}/session/ensure`, fields, { signal }));
  },
  getSession: async (sessionId: BusinessId, signal?: AbortSignal) =>
    checkCommunitySessionReceipt(await httpClient.get(session(sessionId), { signal }), sessionId),

  saveDraft: async (revision: PostRevision, snapshot: CommunityPostForm, signal?: AbortSignal) => {
    const { sessionId } = revision;
    const answer = await httpClient.put(`${session(sessionId)}/draft`, { ...versionsOf(revision), snapshot }, { signal });
    return checkCommunitySessionReceipt(answer, sessionId);
  },
  submit: (revision: PostRevision, signal?: AbortSignal) => writeTo('submit', revision, {}, signal),
  withdraw: (revision: PostRevision, signal?: AbortSignal) => writeTo('withdraw', revision, {}, signal),
  /** Asks for a better body. */
  polish: ({ sessionId, sessionVersion }: PostRevision, surroundings: PostSurroundings, signal?: AbortSignal) =>
    writeTo('polish', { sessionId, sessionVersion }, surroundings, signal),
  /** Has the assistant know what is written. It may ask for something else first. */
  analyzeMessage: async (
    { sessionId, sessionVersion }: PostRevision,
    { clientMessageId, content, patch }: { readonly clientMessageId: string; readonly content: string; readonly patch: CommunityPostForm },
    signal?: AbortSignal,
  ) => {
    const message = { sessionVersion, clientMessageId, messageType: 'manual', content, patch };
    const answer = await httpClient.post(`${session(sessionId)}/message/analyze`, message, { signal });
    return { session: checkCommunitySessionReceipt(answer, sessionId), guidance: guidanceFor(clientMessageId, answer) };
  },

  submitTurn: async ({ sessionId, sessionVersion }: PostRevision, request: CommunityTurnRequest, signal?: AbortSignal) => {
    const body = { ...request, sessionVersion, expectedRevision: String(sessionVersion), channel: 'web' };
    return requireBusinessId(recordOrEmpty(await httpClient.post(`${session(sessionId)}/turns`, body, { signal })).turnId);
  },
  getTurn: (sessionId: BusinessId, turnId: string, signal?: AbortSignal) => httpClient.get(turn(sessionId, turnId), { signal }),
  streamTurn: async (sessionId: BusinessId, turnId: string, options: TurnOptions): Promise<CommunityTurn> => {
    const readAgain = (signal?: AbortSignal) => communityPublishApi.getTurn(sessionId, turnId, signal);
    const outcome = await readTurnStream(`${turn(sessionId, turnId)}/stream`, readAgain, options);
    return {
      ...outcome,
      session: outcome.session ? checkCommunitySessionReceipt(outcome.session, sessionId) : undefined,
      readiness: toPublishReadiness(outcome.readiness),
    };
  },
  cancelTurn: (sessionId: BusinessId, turnId: string) => httpClient.post(`${turn(sessionId, turnId)}/cancel`, {}),
  /** How the draft that the service holds would fare in its review. */
  precheckSession: async (sessionId: BusinessId, deep = false, signal?: AbortSignal) =>
    toPublishReadiness(await httpClient.post(`${session(sessionId)}/precheck`, undefined, { params: { deep }, signal })),

  /** What may be linked: the author's own tasks and capability cards that are public. */
  referenceOptions: async (type: ReferenceKind, signal?: AbortSignal) =>
    readList(await httpClient.get(`${community}/reference-options`, { params: { type }, signal })).map(toReferenceOption),
  myPosts: async (signal?: AbortSignal) =>
    readList(await httpClient.get(`${community}/my/posts`, { params: { pageNo: 1, pageSize: 100 }, signal })).map(toMyPostRow),
  getPostDetail: async (postId: BusinessId, signal?: AbortSignal) =>
    toPostDetail(await httpClient.get(`${community}/post/${requireBusinessId(postId)}`, { signal })),

  /** Gives the address under which the file can be shown. */
  upload: async (file: File, signal?: AbortSignal): Promise<string> => {
    checkCommunityAttachment(file);
    const limits = { maxBytes: communityPostLimits.attachmentBytes, tooLarge: '单个附件不能超过 50 MB', empty: '文件为空，请重新选择' };
    const receipt = await uploadFile(await withoutPhotoMetadata(file), { directory: 'community', limits, ...(signal && { signal }) });
    return requireAttachmentUrl(receipt.url);
  },
};

async function writeTo(step: string, revision: PostRevision, fields: object, signal?: AbortSignal): Promise<CommunityPublishSession> {
  const { sessionId } = revision;
  const answer = await httpClient.post(`${session(sessionId)}/${step}`, { ...versionsOf(revision), ...fields }, { signal });
  return checkCommunitySessionReceipt(answer, sessionId);
}

function toReferenceOption(value: unknown) {
  const row = recordOrEmpty(value);
  return {
    id: requireBusinessId(row.id ?? row.taskId ?? row.capabilityId),
    title: pickText(row, 'title', 'taskName', 'capabilityName', 'name') || '关联内容',
  };
}

function toMyPostRow(value: unknown) {
  const row = recordOrEmpty(value);
  return {
    id: requireBusinessId(row.postId ?? row.id),
    content: pickText(row, 'content') || '附件帖子',
    status: pickText(row, 'status'),
    updatedAt: pickText(row, 'updatedAt', 'updateTime', 'createdAt', 'createTime'),
  };
}

function toPostDetail(answer: unknown) {
  const row = recordOrEmpty(answer);
  const status = pickText(row, 'status');
  return {
    status,
    content: pickText(row, 'content'),
    mediaUrls: readList(row.mediaUrls)
      .map(addressIn)
      .filter((url) => typeof url === 'string'),
    // Once the post is submitted again, the old reason says nothing any more.
    rejectReason: status === 'draft' || status === 'rejected' ? pickText(row, 'rejectReason') : '',
    reviews: toReviews(row.reviewHistory),
  };
}
