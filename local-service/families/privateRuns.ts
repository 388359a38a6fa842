/*
 * Holds each user's agent runs in memory and serves them to that user. Runs enter through `add`,
 * whether recorded as already finished or started as queued or running. A run that is going on is
 * ended through `end`, which is reached by `finish`, by the cancel endpoint or by the callbacks
 * handed to `workBy`; both `add` and `end` announce the status through `tell`. Forwarding is the
 * one step that posts text into the conversation itself.
 */
import { timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import { found, foundIn, refuse } from '#local-service/core/refusal.ts';
import { perUser } from '#local-service/core/users.ts';
import { demoUsers } from '#local-service/demoUsers.ts';
import { agents } from './agents/agents.ts';
import { type Attachment, files } from './files.ts';
import { im } from './im/im.ts';

/** What a user has asked one of their own agents, inside a conversation or for a node of a task. */
interface Run {
  readonly id: bigint;
  readonly traceId: string;
  readonly conversationId?: bigint;
  readonly nodeId?: bigint;
  readonly agentId: bigint;
  readonly agentName: string;
  readonly instruction: string;
  readonly imageAttachmentId: bigint | null;
  readonly executionMode: 'local_direct' | 'hosted';
  readonly errorCode: string | null;
  readonly durationMs: number;
  readonly createTime: string;
  readonly artifacts: Attachment[];
  updateTime: string;
  status: string;
  reply: string;
}

/**
 * Counted in UTF-16 units of the decoded text, not in bytes: 20,000 pass whole, 20,001 are cut.
 */
const previewLength = 20_000;

/** A user's computer sends the bytes alone. What they are, the name tells. */
const typesByEnding: Readonly<Record<string, string>> = {
  csv: 'text/csv',
  jpg: 'image/jpeg',
  json: 'application/json',
  md: 'text/markdown',
  pdf: 'application/pdf',
  png: 'image/png',
  txt: 'text/plain',
};

/** Private runs of agents. Nobody else sees them, unless their user forwards a reply. */
export function privateRuns({ clock, newId, publish, family }: Core) {
  const { conversations, viewOf } = family(im).chat;
  const { store } = family(files);
  const { nameOf, agentsOf, workBy } = family(agents);
  const runsOf = perUser((): Run[] => []);

  // Searches the caller's own runs alone, so somebody else's run is answered like one that does
  // not exist.
  const runIn = ({ user, path }: Call) => foundIn(runsOf(user.id), ({ id }) => id === path.id('runId'), '执行记录不存在');

  type Begun = Pick<Run, 'agentId' | 'instruction'> & Partial<Run>;
  function add(userId: bigint, begun: Begun) {
    // `begun` is spread last and overrides each default it has a key for, even with undefined.
    // Without a `createTime` of its own, the start is reckoned back from now: a run of 42,000 ms
    // recorded at 10:00:42 starts at 10:00:00.
    const run: Run = {
      id: newId(),
      traceId: '',
      agentName: nameOf(userId, begun.agentId),
      imageAttachmentId: null,
      executionMode: 'hosted',
      errorCode: null,
      durationMs: 0,
      createTime: timeText(clock.now() - (begun.durationMs ?? 0)),
      updateTime: timeText(clock.now()),
      artifacts: [],
      status: 'queued',
      reply: '',
      ...begun,
    };
    runsOf(userId).push(run);
    tell(userId, run);
    return run;
  }

  function tell(userId: bigint, { id, conversationId, status }: Run) {
    // A run without a conversation, such as one for a node alone, is not published.
    if (conversationId) publish(userId, { type: 'im.private_run', conversationId, runId: id, status, authoritative: false });
  }

  function finish(userId: bigint, runId: bigint, reply: string, made: readonly Attachment[] = []) {
    const run = runsOf(userId).find(({ id }) => id === runId);
    // A result may arrive after the run was cancelled. It is dropped here together with its files,
    // so an ended run keeps its status and reply.
    if (!run || !isGoingOn(run)) return;
    run.artifacts.push(...made);
    end(userId, run, 'completed', reply);
  }

  function end(userId: bigint, run: Run, status: string, reply: string) {
    Object.assign(run, { status, reply, updateTime: timeText(clock.now()) });
    tell(userId, run);
  }

  const endpoints: Endpoints = {
    'GET aiagent/private-run/page': ({ user, query }) => {
      const { conversation } = viewOf(user.id, query.id('conversationId'));
      return {
        list: runsOf(user.id)
          .filter(({ conversationId }) => conversationId === conversation.id)
          .map(rowOf),
      };
    },
    'GET aiagent/private-run/:runId': (call) => rowOf(runIn(call)),
    'POST aiagent/private-run/record-local': once('requestId', ({ user, body }) =>
      rowOf(
        add(user.id, {
          traceId: body.text('traceId', ''),
          conversationId: viewOf(user.id, body.id('conversationId')).conversation.id,
          agentId: body.id('agentId'),
          instruction: body.text('instruction'),
          imageAttachmentId: body.id('imageAttachmentId', null),
          executionMode: 'local_direct',
          errorCode: body.text('errorCode', null),
          durationMs: body.number('durationMs', 0),
          status: body.text('status'),
          reply: body.text('reply'),
        }),
      ),
    ),
    'POST aiagent/private-run/:runId/local-artifact': async (call) => {
      const { artifacts } = runIn(call);
      const file = call.body.file('file');
      const bytes = new Uint8Array(await file.arrayBuffer());
      // The ending is looked up as written, so `notes.MD` and names without a listed ending fall
      // back to the type that the upload states.
      const mimeType = typesByEnding[file.name.split('.').at(-1) ?? ''] ?? file.type;
      // A recording that is repeated brings its files again.
      const known = artifacts.findIndex(({ name }) => name === file.name);
      // The search and the splice run in one go after the await, so `known` cannot go stale in
      // between. For a new name it is -1, and splicing at the list's length removes nothing and
      // appends.
      artifacts.splice(known < 0 ? artifacts.length : known, 1, store(call.user.id, { name: file.name, mimeType, bytes }));
    },
    'GET aiagent/private-run/:runId/artifact/:attachmentId/preview': (call) => {
      const attachmentId = call.path.id('attachmentId');
      const { mimeType, bytes } = foundIn(runIn(call).artifacts, ({ id }) => id === attachmentId, '文件不存在');
      // Other types give an empty text with `truncated: false`, so asking for a picture's preview
      // is no error.
      const text = /^text\/|json/.test(mimeType) ? new TextDecoder().decode(bytes) : '';
      return { text: text.slice(0, previewLength), truncated: text.length > previewLength };
    },

    'POST aiagent/private-run/:runId/forward': once('requestId', (call) => {
      const { conversation } = viewOf(call.user.id, found(runIn(call).conversationId, '这次执行不属于任何会话'));
      if (conversation.readOnly) refuse(403, '当前会话为只读状态');
      // The text comes from the request and may differ from `run.reply`; the run decides only the
      // conversation.
      conversations.post(conversation, call.user.id, { content: call.body.text('content') });
    }),
    'POST aiagent/private-run/:runId/cancel': (call) => {
      const run = runIn(call);
      if (!isGoingOn(run)) refuse(409, '任务已经结束');
      end(call.user.id, run, 'cancelled', '已取消');
      return { id: run.id };
    },
  };

  // For an agent this gives one function per run still going on, and calling it ends that run.
  // Nothing is cancelled before that, and the list is built anew each time it is asked for.
  workBy(({ id, ownerUserId }) =>
    runsOf(ownerUserId)
      .filter((run) => run.agentId === id && isGoingOn(run))
      .map((run) => () => end(ownerUserId, run, 'cancelled', '智能体已停用，本次执行已取消')),
  );

  seedRun();
  function seedRun() {
    const { id: userId } = demoUsers.linMu;
    const conversationId = conversations.direct(userId, demoUsers.chenYu.id)?.id;
    const agentId = agentsOf(userId)[0]?.id;
    // Without the conversation or an agent the demo run has nothing to belong to, so it is left
    // out.
    if (!conversationId || !agentId) return;
    const bytes = new TextEncoder().encode('# 样稿核对\n\n- 第 7 条：重复用词，已改\n- 第 12 条：尺寸缺单位，建议补 “cm”\n');
    const artifact = store(userId, { name: '样稿核对.md', mimeType: 'text/markdown', bytes });
    add(userId, {
      conversationId,
      agentId,
      instruction: '帮我核对 20 条样稿里的重复用词和缺失的单位',
      reply: '核对完了，一共 **2 处**需要改：\n\n1. 第 7 条 “space-saving” 用了两次\n2. 第 12 条尺寸缺少单位\n\n其余 18 条没有问题。',
      status: 'completed',
      executionMode: 'local_direct',
      artifacts: [artifact],
      durationMs: 42_000,
      createTime: timeText(clock.now() - 75 * 60_000),
      updateTime: timeText(clock.now() - 74 * 60_000),
    });
  }

  /** What a user's agents did for a node, the newest first. */
  const nodeRunsOf = (userId: bigint, nodeId: bigint) =>
    runsOf(userId)
      .filter((run) => run.nodeId === nodeId)
      .toReversed();

  return {
    endpoints,
    /** What a user's agents have made. */
    artifactsOf: (userId: bigint) => runsOf(userId).flatMap(({ artifacts }) => artifacts),
    nodeRunsOf,
    add,
    finish,
    control: {
      /** An agent elsewhere takes the instruction, and waits for `finish`. */
      begin: (userId: bigint, conversationId: bigint, instruction: string) =>
        add(userId, { conversationId, agentId: agentsOf(userId)[0]?.id ?? 0n, instruction, status: 'running' }).id,
      finish,
      nodeRunsOf,
    },
  };
}

/**
 * The two states from which `finish` and the cancel endpoint still act; any other status text,
 * including one recorded by a client, counts as ended.
 */
export const isGoingOn = ({ status }: Run) => status === 'queued' || status === 'running';

/**
 * The bytes stay behind: an artifact goes out with its size and the id that the preview endpoint
 * takes. The other fields pass unchanged, so a field added to `Run` reaches clients as well.
 */
export const rowOf = (run: Run) => ({
  ...run,
  artifacts: run.artifacts.map(({ id, name, mimeType, bytes }) => ({ attachmentId: id, name, mimeType, byteSize: bytes.byteLength })),
});
