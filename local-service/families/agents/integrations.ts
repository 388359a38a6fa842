/*
 * Keeps in memory how agents reach outside platforms, and plays the platforms' part itself: runs
 * move on by the clock and no platform is called. The parts build on one another: a binding needs
 * a connection of the same provider, a test run needs a binding, and a listing gets its inputs
 * only once the binding in force has a successful run. Two hooks tie this to the other families,
 * one adding fields to what is told of an agent, the other answering the listings' question for
 * inputs. Changing a binding or the distribution also calls outdate, which takes the agent's
 * listing off the market.
 */
import { day, timeText } from '#local-service/core/clock.ts';
import { type Call, type Core, type Endpoints, once } from '#local-service/core/family.ts';
import type { Fields } from '#local-service/core/fields.ts';
import { expectVersion, foundIn, refuse } from '#local-service/core/refusal.ts';
import { demoPeople } from '#local-service/demoUsers.ts';
import { reviews } from '#local-service/families/reviews.ts';
import { type Agent, agents, profileIn } from './agents.ts';
import { listings, type ServiceInput } from './listings.ts';

/** The way to an outside platform, with what the owner of an agent is known by there. */
interface Connection {
  readonly id: bigint;
  readonly userId: bigint;
  readonly provider: string;
  name: string;
  baseUrl: string;
  /** Never told again. */
  credential: string;
  /**
   * Editing sets it back to configured, even from disabled. While disabled, a connection can be
   * neither verified, bound nor used for a test.
   */
  status: 'configured' | 'verified' | 'disabled';
  verifiedAt?: number;
  /**
   * Rises when the connection is edited or disabled, but not when it is verified, so a form opened
   * before verifying can still be saved.
   */
  revision: number;
}

/** What an agent calls on its platform. Each save makes a new one. */
interface Binding {
  readonly id: bigint;
  /**
   * The connection itself, not a copy: disabling or editing it takes effect at once for agents
   * already bound to it.
   */
  readonly connection: Connection;
  readonly resourceType: string;
  readonly resourceId: string;
  readonly versionPolicy: string;
  readonly externalVersion: string;
  readonly outputField: string;
  readonly inputs: readonly ServiceInput[];
}

/**
 * One trial of a binding. It keeps the very binding it began with, so a later binding cannot pass
 * for tried because of it.
 */
interface TestRun {
  readonly id: bigint;
  readonly agent: Agent;
  readonly binding: Binding;
  readonly inputs: Readonly<Record<string, unknown>>;
  /**
   * Only succeeded and failed count as ended. The states unknown and waiting_action are set
   * through endTest and not by the timed steps.
   */
  state: 'prepared' | 'submitting' | 'running' | 'succeeded' | 'failed' | 'unknown' | 'waiting_action';
}

/** Where else an agent's service is shown. */
interface Distribution {
  readonly channels: readonly string[];
  readonly rightsConfirmed: boolean;
  /** Rises with each change. */
  readonly revision: number;
}

/**
 * The keys also decide which agents count as outside ones: an executionType found here needs a
 * binding.
 */
const resourceTypes = new Map([
  ['coze', ['workflow', 'chat']],
  ['dify', ['workflow', 'chatbot', 'chatflow']],
]);
/**
 * Places to show a service, a different list from the platforms that can run one: workbuddy is a
 * channel but no provider.
 */
const channels = ['coze', 'workbuddy'];
/** Addresses of one's own an administrator has to admit first. */
const knownHosts = ['api.coze.cn', 'api.coze.com', 'api.dify.ai'];
/**
 * Milliseconds counted from the start of the run, not from the step before: a run succeeds after
 * 2,000 ms, not after 2,800.
 */
const runSteps = [
  ['submitting', 200],
  ['running', 600],
  ['succeeded', 2_000],
] as const;

const demoService: Omit<Binding, 'id' | 'connection'> = {
  ...{ resourceType: 'workflow', resourceId: '7480021', versionPolicy: 'published', externalVersion: '', outputField: 'text' },
  inputs: [
    { name: 'product', label: '商品名称', type: 'string', required: true, options: [] },
    { name: 'count', label: '文案篇数', type: 'number', required: true, options: [] },
    { name: 'tone', label: '语气', type: 'enum', required: true, options: ['亲切', '专业', '简洁'] },
    { name: 'english', label: '附英文版', type: 'boolean', required: false, options: [] },
  ],
};
/**
 * The price is in cents: 6,000 are told as 60 yuan.
 */
const demoOffer = {
  title: '家居商品标题与卖点文案',
  summary: '按商品名称和语气写出标题、卖点与详情页开头，每篇附使用建议，由我核对规格与用词后再正式交付。',
  price: 6_000n,
  tags: ['文案', '电商', '家居'],
  contentTypes: ['text'],
  taskTypes: ['文案撰写'],
};

/** Agents that run with an outside platform: how it is reached, what is called there, and whether that works. */
export function integrations({ newId, clock, inHistory, family }: Core) {
  const { add, agentOf, tellBy } = family(agents);
  const { create, outdate, takeInputsFrom } = family(listings);
  const desk = family(reviews);
  const connections: Connection[] = [];
  // Keyed by the agent object, one binding each. A replaced binding lives on only in the runs that
  // used it.
  const bindings = new Map<Agent, Binding>();
  const distributions = new Map<Agent, Distribution>();
  // In the order they were started; runsOf and endTest rely on that to find the newest.
  const runs: TestRun[] = [];

  // Another user's connection is answered just like one that does not exist, so its id gives
  // nothing away.
  const connectionOf = (userId: bigint, id: bigint) =>
    foundIn(connections, (connection) => connection.id === id && connection.userId === userId, '第三方连接不存在');
  const connectionIn = ({ user, path }: Call) => connectionOf(user.id, path.id('id'));
  const agentIn = ({ user, path }: Call) => agentOf(user.id, path.id('id'));
  // Refuses local agents; refuse never returns, which is why it can stand where a value is
  // expected.
  const outsideAgentIn = (call: Call) => {
    const agent = agentIn(call);
    return resourceTypes.has(agent.executionType) ? agent : refuse(400, '本地智能体无需绑定第三方服务');
  };
  // The default is not stored. Its revision 0 is what the first change has to expect.
  const distributionOf = (agent: Agent): Distribution => distributions.get(agent) ?? { channels: [], rightsConfirmed: false, revision: 0 };
  const runsOf = (agent: Agent) => runs.filter((run) => run.agent === agent).toReversed();

  tellBy((agent) => {
    const { channels: externalChannels, rightsConfirmed, revision } = distributionOf(agent);
    return {
      bindingId: bindings.get(agent)?.id,
      ...{
        externalChannels,
        externalRightsConfirmed: rightsConfirmed ? 1 : 0,
        blockedExternalChannels: [],
        listingReviewRevision: revision,
      },
    };
  });
  // Asked while a listing is being created, before anything of it is stored, so a refusal here
  // leaves no half-made listing behind.
  takeInputsFrom((agent) => {
    if (agent.executionType === 'codex_local') return [];
    const binding = bindings.get(agent);
    // Compared by identity, not by content: if binding A was tried with success and the same
    // settings are saved again as B, B is unproven until a run of its own succeeds.
    const isProven = binding && runs.some((run) => run.binding === binding && run.state === 'succeeded');
    return isProven ? binding.inputs : refuse(409, '请先绑定服务并完成一次成功的业务试运行');
  });

  // Credential and owner are taken out by name so that the rest can be spread. A new field of
  // Connection is therefore told to the page unless it is taken out here too.
  const connectionRow = ({ credential: _secret, userId: _owner, verifiedAt, ...connection }: Connection) => ({
    ...connection,
    lastVerifiedAt: verifiedAt ? timeText(verifiedAt) : '',
    boundAgents: [...bindings.values()].filter((binding) => binding.connection.id === connection.id).length,
  });

  function connect(settings: Pick<Connection, 'userId' | 'provider' | 'name' | 'baseUrl' | 'credential'>): Connection {
    const connection: Connection = { id: newId(), ...settings, status: 'configured', revision: 0 };
    connections.push(connection);
    return connection;
  }

  /** A bound agent runs in another way, and what was tried and reviewed says nothing of that. */
  function bind(agent: Agent, binding: Omit<Binding, 'id'>): Binding {
    const bound = { id: newId(), ...binding };
    bindings.set(agent, bound);
    // Makes any expectedRevision read earlier go stale: of two pages that both loaded revision 0,
    // the second to save is refused.
    agent.revision += 1;
    outdate(agent, '服务绑定已修改，请重新试运行并提交审核');
    return bound;
  }

  // Starts a run and returns it while it is still prepared. All three steps are put on the clock
  // at once, and each later moves the run on only if it finds the state the step before should
  // have left.
  function test(agent: Agent, binding: Binding, inputs: TestRun['inputs']): TestRun {
    const run: TestRun = { id: newId(), agent, binding, inputs, state: 'prepared' };
    runs.push(run);
    let last: TestRun['state'] = run.state;
    for (const [state, afterMs] of runSteps) {
      // A constant for each turn of the loop. The callbacks run after the loop has ended, when
      // last would already read succeeded for all of them.
      const from = last;
      clock.after(afterMs, () => {
        // Set to unknown after 300 ms, a run is no longer submitting at 600 nor running at 2,000,
        // so both steps pass it by and it stays unknown.
        if (run.state === from) run.state = state;
      });
      last = state;
    }
    return run;
  }
  // Spreading false adds nothing, so a result and its cost appear only after success and an error
  // code only after failure.
  const runRow = ({ id, binding, inputs, state }: TestRun) => ({
    id,
    bindingId: binding.id,
    state,
    ...(state === 'succeeded' && {
      result: `已按以下资料生成结果：\n${Object.entries(inputs)
        .map(([name, value]) => `${name}：${value}`)
        .join('\n')}`,
      costJson: '{"total_tokens":860,"total_price":"0.21","currency":"CNY"}',
    }),
    ...(state === 'failed' && { errorCode: 'WORKFLOW_NODE_ERROR' }),
  });

  inHistory(clock.now() - 12 * day, () => {
    const { id: ownerId } = demoPeople.xuNuo;
    const settings = { provider: 'coze', name: '独立站内容工作台', baseUrl: 'https://api.coze.cn', credential: 'demo' };
    const connection = connect({ userId: ownerId, ...settings });
    Object.assign(connection, { status: 'verified', verifiedAt: clock.now() });
    const agent = add(ownerId, { agentCode: 'product-copy', displayName: '商品文案工作流', codexModel: '' }, 'coze');
    const binding = bind(agent, { connection, ...demoService });
    // Set by hand, since create below accepts only a proven binding and would not wait for the
    // clock. The timed steps then find no state they wait for and leave the run alone.
    test(agent, binding, { product: '藤编收纳篮', count: 3, tone: '亲切' }).state = 'succeeded';
    const listing = create(agent, demoOffer);
    desk.control.approve('agent', listing.id);
    // Comes after the approval, whose decision writes approved into the same field.
    listing.state = 'listed';
  });

  const endpoints: Endpoints = {
    'GET aiagent/connections': ({ user }) => ({ list: connections.filter(({ userId }) => userId === user.id).map(connectionRow) }),
    'GET aiagent/connections/:id': (call) => connectionRow(connectionIn(call)),
    'POST aiagent/connections': ({ user, body }) => {
      // One route for both cases: with an id it edits a connection, without one it creates it.
      const [id, name, baseUrl, credential] = [
        body.id('id', null),
        body.text('name').trim(),
        body.text('baseUrl'),
        body.text('credential', ''),
      ];
      if (!name || name.length > 80) refuse(400, '请填写不超过 80 字的连接名称');
      // URL.parse gives null for text that is no address, where the constructor would throw.
      const { protocol, hostname } = URL.parse(baseUrl) ?? refuse(400, '实例地址格式无效');
      if (protocol !== 'https:' || !knownHosts.includes(hostname)) refuse(400, '该实例地址未经管理员登记');
      if (id) {
        const connection = connectionOf(user.id, id);
        expectVersion(connection.revision, body.number('expectedRevision'));
        // An empty credential means unchanged, because the form never got the old one to send
        // back. What was verified were the earlier settings, so the status starts over.
        const changes = {
          name,
          baseUrl,
          credential: credential || connection.credential,
          status: 'configured',
          verifiedAt: undefined,
        } as const;
        // The provider stays as it was even if the body names another; bindings were accepted
        // because it matched their agents.
        return void Object.assign(connection, changes, { revision: connection.revision + 1 });
      }
      const provider = body.text('provider');
      if (!resourceTypes.has(provider) || !credential) refuse(400, '请选择平台并填写访问凭证');
      connect({ userId: user.id, provider, name, baseUrl, credential });
    },
    'POST aiagent/connections/:id/verify': (call) => {
      const connection = connectionIn(call);
      if (connection.status === 'disabled') refuse(409, '连接已停用，请编辑配置后再验证');
      Object.assign(connection, { status: 'verified', verifiedAt: clock.now() });
    },
    'POST aiagent/connections/:id/disable': (call) => {
      const connection = connectionIn(call);
      expectVersion(connection.revision, call.body.number('expectedRevision'));
      Object.assign(connection, { status: 'disabled', revision: connection.revision + 1 });
    },
    'GET aiagent/integration/capabilities': () => ({ mcpUrl: '' }),
    'POST aiagent/integration/agents': once('requestId', ({ user, body }) => {
      const provider = body.text('provider');
      if (!resourceTypes.has(provider)) refuse(400, '请选择运行来源');
      // The empty codexModel stands after the profile and so wins over one sent in the body.
      return { id: add(user.id, { ...profileIn(body), codexModel: '' }, provider).id };
    }),

    'GET aiagent/agent/:id/external-binding': (call) => {
      const agent = outsideAgentIn(call);
      // Without a binding the empty object leaves connection undefined, which reads as not
      // configured. Taking the connection out here also keeps its credential out of the answer.
      const { connection, ...binding } = bindings.get(agent) ?? {};
      const { executionType, revision } = agent;
      // The agent's revision goes along because the next save has to send it as expectedRevision.
      return { configured: connection !== undefined, ...binding, connectionId: connection?.id, agent: { executionType, revision } };
    },
    'PUT aiagent/agent/:id/external-binding': (call) => {
      const { user, body } = call;
      const agent = outsideAgentIn(call);
      expectVersion(agent.revision, body.number('expectedRevision'));
      bind(agent, bindingIn(body, agent, connectionOf(user.id, body.id('connectionId'))));
    },
    'GET aiagent/agent/:id/tests': (call) => ({ list: runsOf(outsideAgentIn(call)).map(runRow) }),
    'POST aiagent/agent/:id/tests': once('requestId', (call) => {
      const agent = outsideAgentIn(call);
      const binding = bindings.get(agent) ?? refuse(409, '请先绑定服务');
      if (binding.connection.status === 'disabled') refuse(409, '第三方连接已停用');
      const newest = runsOf(agent)[0];
      // A run in state unknown blocks new ones until it is reconciled, as it may still have had
      // its effect on the platform.
      if (newest && newest.state !== 'succeeded' && newest.state !== 'failed') refuse(409, '上一次试运行尚未结束');
      const { values } = call.body.record('inputs');
      // Missing means absent, null or empty text. A count of 0 or a false counts as given, which a
      // plain truth test would refuse.
      const missing = binding.inputs.find(({ name, required }) => required && (values[name] ?? '') === '');
      if (missing) refuse(400, `请填写${missing.label}`);
      test(agent, binding, values);
    }),
    /** Looks up the same run at its platform, and never begins another one. */
    'POST aiagent/integration/runs/:runId/reconcile': ({ user, path }) => {
      // Found by the owner of the run's agent; to anyone else the run does not exist.
      const run = foundIn(runs, ({ id, agent }) => id === path.id('runId') && agent.ownerUserId === user.id, '运行记录不存在');
      // Any other state is left alone, so asking twice changes nothing more.
      if (run.state === 'unknown') run.state = 'succeeded';
    },
    'POST aiagent/agent/:id/distribution': (call) => {
      // Open to local agents as well, unlike the binding and test routes.
      const agent = agentIn(call);
      const { revision } = distributionOf(agent);
      expectVersion(revision, call.body.number('expectedReviewRevision'));
      const [chosen, rightsConfirmed] = [call.body.texts('channels'), call.body.flag('rightsConfirmed')];
      if (chosen.some((channel) => !channels.includes(channel))) refuse(400, '分发渠道无效');
      // Choosing no channel takes the service back from all of them, and that needs no rights.
      if (chosen.length > 0 && !rightsConfirmed) refuse(400, '请先确认拥有服务使用及分发权利');
      // Rises even if the same channels are sent again, and the listing is outdated then too.
      distributions.set(agent, { channels: chosen, rightsConfirmed, revision: revision + 1 });
      outdate(agent, '分发范围已修改，请重新提交审核');
    },
  };

  return {
    endpoints,
    control: {
      /** What becomes of the newest test run of an agent. */
      endTest(agentId: bigint, state: 'failed' | 'unknown' | 'waiting_action') {
        const newest = runs.findLast(({ agent }) => agent.id === agentId);
        // Does nothing for an agent without runs, and overwrites the state even of a run that has
        // ended.
        if (newest) newest.state = state;
      },
    },
  };
}

/**
 * Reads and checks a binding from a request without storing anything; bind gives it an id and puts
 * it in force. Any refusal thus leaves the former binding as it was.
 */
function bindingIn(body: Fields, { executionType }: Agent, connection: Connection): Omit<Binding, 'id'> {
  const [resourceType, resourceId, versionPolicy] = [body.text('resourceType'), body.text('resourceId').trim(), body.text('versionPolicy')];
  const [externalVersion, outputField] = [body.text('externalVersion', ''), body.text('outputField').trim()];
  if (connection.provider !== executionType || connection.status === 'disabled') refuse(400, '该连接不能用于这个智能体');
  if (!resourceTypes.get(executionType)?.includes(resourceType) || !resourceId || !outputField) refuse(400, '请填写外部资源与输出字段');
  const isPinned = versionPolicy === 'pinned';
  const mayPin = executionType === 'coze' && resourceType === 'workflow';
  // Pinned needs a coze workflow and a version; whatever is not pinned must be published. So
  // pinned on a dify workflow is refused, and so is a policy called latest.
  if (isPinned ? !mayPin || !externalVersion : versionPolicy !== 'published') refuse(400, '版本策略无效');

  const inputs = body.records('inputs').map((field) => ({
    name: field.text('name'),
    label: field.text('label').trim(),
    type: field.text('type'),
    required: field.flag('required'),
    options: field.texts('options', []),
  }));
  const isSound = inputs.every(({ name, label, type, options }) => {
    // A letter or underscore, then up to 63 letters, digits or underscores: topic passes, 2nd does
    // not.
    const isNamed = /^[A-Za-z_]\w{0,63}$/.test(name) && label.length >= 1 && label.length <= 64;
    return isNamed && ['string', 'number', 'boolean', 'enum'].includes(type) && (type !== 'enum' || options.length > 0);
  });
  // Values of a run are looked up by field name, so two fields called topic would share one value.
  // Here they make a set of 1 against 2 fields.
  const isUnique = new Set(inputs.map(({ name }) => name)).size === inputs.length;
  if (!isSound || !isUnique || inputs.length < 1 || inputs.length > 20) refuse(400, '输入字段无效');
  return { connection, resourceType, resourceId, versionPolicy, externalVersion, outputField, inputs };
}
