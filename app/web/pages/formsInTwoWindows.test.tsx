import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter, Route, Routes } from 'react-router';
import { expect, test, vi } from 'vitest';
import { ExternalBindingEditor } from '#web/features/agents/integrations/ExternalBindingEditor.tsx';
import { ExternalDistributionPage } from '#web/features/agents/integrations/ExternalDistributionPage.tsx';
import { IntegrationConnectionEditor } from '#web/features/agents/integrations/IntegrationConnectionEditor.tsx';
import { AgentConfiguration } from '#web/features/agents/registration/AgentConfiguration.tsx';
import { AgentListingEditor } from '#web/features/agents/registration/AgentListingEditor.tsx';
import BillingPage from '#web/features/billing/BillingPage.tsx';
import CapabilityPublishWorkspace from '#web/features/capability-publish/CapabilityPublishWorkspace.tsx';
import { blankCapabilityDraft } from '#web/features/capability-publish/capabilityForm.ts';
import { CommunityComposer } from '#web/features/community-publish/CommunityComposer.tsx';
import HealthEmergencyContactsPage from '#web/features/health/contacts/HealthEmergencyContactsPage.tsx';
import { ProfileForm } from '#web/features/profile/edit/ProfileForm.tsx';
import { SettingsForm } from '#web/features/profile/settings/SettingsForm.tsx';
import { ApprovedTaskEditDialog } from '#web/features/task-lifecycle/publisher/ApprovedTaskEditDialog.tsx';
import { saveTaskPublishDraft } from '#web/features/task-publish/draftStore.ts';
import { createBlankTaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { type Row, readList, recordOrEmpty, rowsOf } from '#web/shared/api/answerReaders.ts';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { type LocalService, playedBy, storiesTimeout, withLinMu } from '#web/testLocalService.ts';
import TaskDetailPage from './taskDetail/TaskDetailPage.tsx';
import { PublishBody } from './taskPublish/PublishBody.tsx';

type Ask = Awaited<ReturnType<typeof playedBy>>;

/** How the form calls a field and the record names it, and what is written there, one after the other. */
type Field = readonly [label: string | RegExp, name: string, ...values: readonly (string | number | boolean)[]];

interface EditedForm {
  /** The address of a page that reads the record's id there. */
  readonly at?: string;
  readonly id?: string;
  readonly page: ReactElement;
  /** Where the record has to be brought back to what can be changed. */
  readonly reopen?: () => unknown;
  /** What is pressed until the form is open. */
  readonly opens?: readonly string[];
  readonly fields: readonly [Field, Field];
  /** What is pressed one after the other. */
  readonly save: readonly string[];
  /** The answer to a question that stands in the page. `businessDialog` asks without it. */
  readonly keep?: readonly string[];
  /** What becomes public is looked at again after every change elsewhere. */
  readonly asksAlways?: true;
  readonly read: () => Promise<Row>;
  /** As another window saves it. */
  readonly write: (change: Row) => Promise<unknown>;
}

const texts: readonly string[] = ['在这里写的', '在别处写的', '又在这里写的'];
const listing = {
  ...{ title: '活动策划', summary: '说'.repeat(40), priceFloorAmount: 80 },
  ...{ tags: ['一', '二', '三'], contentTypes: ['text'], taskTypes: ['策划'] },
};

const forms: Readonly<Record<string, (ask: Ask, service: LocalService) => Promise<EditedForm>>> = {
  profile: async (ask) => ({
    page: <ProfileForm onSaved={async () => undefined} />,
    fields: [
      [/个人简介/, 'bio', ...texts],
      [/所在地区/, 'regionCode', '杭州', '苏州'],
    ],
    save: ['保存资料'],
    read: () => readRow(ask, 'user/profile'),
    write: (change) => ask('PUT user/profile', change),
  }),
  settings: async (ask) => ({
    page: <SettingsForm onTimezoneChange={async () => undefined}>{undefined}</SettingsForm>,
    fields: [
      ['时区', 'timezone', 'UTC', 'Asia/Tokyo', 'Asia/Singapore'],
      ['提示音', 'soundEnabled', 0, 1],
    ],
    save: ['保存设置'],
    read: () => readRow(ask, 'settings/mine'),
    write: (change) => ask('PUT settings/mine', change),
  }),
  'emergency contact': async (ask) => {
    const path = 'health/emergency-contact';
    await ask(`POST ${path}`, { contactName: '周以宁', contactPhone: '13800138002', relationship: '朋友', priority: 1, status: 1 });
    const read = async () => recordOrEmpty(rowsOf((await ask(`GET ${path}/list`)).data).find((row) => row.contactName === '周以宁'));
    return {
      page: <HealthEmergencyContactsPage />,
      opens: ['编辑 周以宁'],
      fields: [
        ['电话', 'contactPhone', '13800138003', '13800138004', '13800138005'],
        ['关系', 'relationship', '同学', '同事'],
      ],
      save: ['保存修改'],
      read,
      write: async (change) => {
        const { id, ...contact } = await read();
        return ask(`PUT ${path}/${id}`, { ...contact, ...change });
      },
    };
  },
  'agent configuration': async (ask) => {
    const { id } = await madeBy(ask, 'POST aiagent/agent/create', agent);
    const path = `aiagent/agent/${id}`;
    return {
      page: <AgentConfiguration agentId={String(id)} />,
      fields: [
        ['名称', 'displayName', ...texts],
        [/简介/, 'publicDesc', '逐页核对', '逐句核对'],
      ],
      save: ['保存配置'],
      keep: ['保留本机修改继续'],
      read: () => readRow(ask, path),
      write: async (change) => ask(`PUT ${path}`, { ...(await readRow(ask, path)), ...change }),
    };
  },
  'agent listing': async (ask, { control, state }) => {
    const { id } = await madeBy(ask, 'POST aiagent/agent/create', agent);
    const newest = () => state.listings.listings.findLast((one) => one.agent.id === id);
    const reject = () => control.reviews.reject('agent', newest()?.id ?? 0n, '请写明范围');
    const write = (change: Row) =>
      ask('POST aiagent/listing/create', { ...listing, ...newest(), price: undefined, ...change, agentId: id });
    await write({});
    return {
      page: <AgentListingEditor agentId={String(id)} />,
      reopen: reject,
      fields: [
        ['服务名称', 'title', ...texts],
        ['服务说明', 'summary', '写'.repeat(50), '做'.repeat(50)],
      ],
      save: ['提交上架审核'],
      read: async () => recordOrEmpty(newest()),
      async write(change) {
        const answer = await write(change);
        reject();
        return answer;
      },
    };
  },
  'outside connection': async (ask) => {
    const { id } = await madeConnection(ask);
    const path = `aiagent/connections/${id}`;
    return {
      page: <IntegrationConnectionEditor id={String(id)} />,
      fields: [
        ['连接名称', 'name', ...texts],
        ['实例 API 地址', 'baseUrl', 'https://api.coze.com', 'https://api.coze.cn'],
      ],
      save: ['保存配置'],
      read: () => readRow(ask, path),
      write: async (change) => {
        const { revision, ...settings } = await readRow(ask, path);
        return ask('POST aiagent/connections', { ...settings, ...change, id, expectedRevision: revision, credential: '' });
      },
    };
  },
  'outside binding': async (ask) => {
    const path = `aiagent/agent/${await boundAgent(ask)}/external-binding`;
    const write = async (change: Row) => {
      const { agent: bound, ...binding } = await readRow(ask, path);
      return ask(`PUT ${path}`, { ...binding, ...change, expectedRevision: recordOrEmpty(bound).revision });
    };
    return {
      page: <ExternalBindingEditor agentId={path.split('/')[2] ?? ''} />,
      fields: [
        ['外部资源编号', 'resourceId', '1', '2', '3'],
        ['文本输出字段', 'outputField', 'answer', 'result'],
      ],
      save: ['保存并试运行'],
      read: () => readRow(ask, path),
      write,
    };
  },
  'outside channels': async (ask) => {
    const path = `aiagent/agent/${await boundAgent(ask)}`;
    const read = async (): Promise<Row> => {
      const channels = readList((await readRow(ask, path)).externalChannels);
      return { coze: channels.includes('coze'), workbuddy: channels.includes('workbuddy') };
    };
    const write = async (change: Row) => {
      const channels = Object.entries({ ...(await read()), ...change }).flatMap(([channel, isShown]) => (isShown ? channel : []));
      const { listingReviewRevision: expectedReviewRevision = 0 } = await readRow(ask, path);
      return ask(`POST ${path}/distribution`, { channels, rightsConfirmed: true, expectedReviewRevision });
    };
    await write({});
    return {
      page: <ExternalDistributionPage agentId={path.split('/')[2] ?? ''} />,
      fields: [
        ['扣子', 'coze', true, false],
        ['WorkBuddy', 'workbuddy', true, false],
      ],
      save: ['保存分发范围'],
      read,
      write,
    };
  },
  'consumption settings': async (ask) => {
    const read = async () => recordOrEmpty((await readRow(ask, 'billing/home')).settings);
    return {
      page: <BillingPage />,
      fields: [
        ['自动续用单任务上限', 'jobLimit', 100, 200, 300],
        ['自动续用每日上限', 'dailyLimit', 6000, 7000],
      ],
      save: ['保存消费授权'],
      read,
      write: async (change) => ask('POST billing/settings', { ...(await read()), ...change, requestId: crypto.randomUUID() }),
    };
  },
  'words of a published task': async (ask, service) => ({
    ...(await taskWords(ask, service)),
    at: '/tasks/:taskId',
    page: <TaskDetailPage />,
    opens: ['修改内容并重新送审'],
    fields: [
      ['任务标题', 'title', ...texts],
      ['任务说明', 'summary', '逐页核对', '逐句核对'],
    ],
    save: ['保存并重新送审'],
  }),
  'words of an approved task': async (ask, service) => {
    const words = await taskWords(ask, service);
    return {
      ...words,
      page: <ApprovedTaskEditDialog taskId={words.id} />,
      fields: [
        // Where both sides have changed it, the account's stands there until the user writes it again.
        ['修改任务名称', 'title', '在这里写的', '在别处写的'],
        ['修改任务说明', 'summary', '逐页核对', '逐句核对'],
      ],
      save: ['提交修改并重新送审', '确认'],
    };
  },
  'community post': async (ask) => {
    const flow = 'community/publish-flow';
    const session = async () => recordOrEmpty((await ask(`POST ${flow}/session/ensure`, {})).data);
    const read = async () => recordOrEmpty((await session()).snapshot);
    const write = async (change: Row) => {
      const { sessionId, sessionVersion, postVersion, snapshot } = await session();
      const saved = { sessionVersion, postVersion, snapshot: { ...recordOrEmpty(snapshot), ...change } };
      return ask(`PUT ${flow}/session/${sessionId}/draft`, saved);
    };
    await write({ content: '第一稿' });
    return {
      page: <CommunityComposer postId="" mode="regular" onMode={() => undefined} onOtherPost={() => undefined} />,
      fields: [
        [/帖子正文/, 'content', ...texts],
        ['帖子类型', 'postType', 'mixed', 'photo'],
      ],
      save: ['保存草稿'],
      keep: ['保留本机修改', '保留并继续'],
      asksAlways: true,
      read,
      write,
    };
  },
  'capability card': async (ask) => {
    const talk = 'user/capability/conversation';
    await ask(`POST ${talk}/start`, {});
    const read = async () => recordOrEmpty((await readRow(ask, `${talk}/active`)).snapshot);
    const write = async (change: Row) => {
      const { sessionId, publishRevision: expectedRevision } = await readRow(ask, `${talk}/active`);
      return ask(`PUT ${talk}/${sessionId}/draft`, { snapshot: { ...(await read()), ...change }, expectedRevision });
    };
    await write(blankCapabilityDraft);
    return {
      page: <CapabilityPublishWorkspace mode="form" />,
      fields: [
        [/能力名称/, 'capabilityName', ...texts],
        [/Skill 调用说明/, 'skillCallInstructions', '逐页核对', '逐句核对'],
      ],
      save: ['保存草稿'],
      keep: ['保留我的修改'],
      asksAlways: true,
      read,
      write,
    };
  },
  'task draft': async (ask) => {
    const flow = 'task/publish-flow/session';
    const { sessionId, taskId } = recordOrEmpty((await ask(`POST ${flow}/ensure`, { reset: false })).data);
    const read = async () => recordOrEmpty((await readRow(ask, 'task/publish-flow/active')).createForm);
    const write = async (change: Row) => ask(`PUT ${flow}/${sessionId}/create`, { ...(await read()), ...change });
    await write({ title: '官网改版' });
    saveTaskPublishDraft({ ...createBlankTaskPublishDraft(), serverSessionId: String(sessionId), serverTaskId: idOrEmpty(taskId) });
    return {
      page: <PublishBody view="regular" />,
      fields: [
        ['任务名称', 'title', ...texts],
        ['验收标准', 'criteria', '抽检 60 条', '抽检 90 条'],
      ],
      save: ['保存草稿'],
      keep: ['恢复本机副本'],
      asksAlways: true,
      read,
      write,
    };
  },
};

async function taskWords(ask: Ask, { state, control }: LocalService) {
  const isUntouched = ({ stage, mode, claimStrategy, pieces }: LocalService['state']['tasks']['tasks'][number]) =>
    stage === 'published' && mode === 'market' && claimStrategy === 'by_node' && pieces.every(({ owner }) => !owner);
  const task = state.tasks.tasks.find((one) => isUntouched(one) && String(one.publisherId) === currentUserId());
  if (!task) throw new Error('The demo has no such task.');
  const approve = () => task.stage === 'pending_publish_review' && control.reviews.approve('task', task.id);
  return {
    id: String(task.id),
    reopen: approve,
    read: async () => recordOrEmpty(task),
    async write(change: Row) {
      const { title, summary: description, standard: acceptanceStandard } = { ...task, ...change };
      const answer = await ask(`POST task/${task.id}/approved-edit`, { title, description, acceptanceStandard, nodes: [] });
      approve();
      return answer;
    },
  };
}

const agent = {
  ...{ agentCode: 'helper', displayName: '小助手', publicDesc: '', codexModel: 'gpt-5-codex' },
  ...{ reasoningEffort: 'medium', sandboxMode: 'read-only', declaredAuthMode: 'chatgpt' },
};
const madeBy = async (ask: Ask, endpoint: string, body: object) => recordOrEmpty((await ask(endpoint, body)).data);

async function madeConnection(ask: Ask) {
  await ask('POST aiagent/connections', { provider: 'coze', name: '工作台', baseUrl: 'https://api.coze.cn', credential: 'secret-1' });
  return recordOrEmpty(rowsOf((await readRow(ask, 'aiagent/connections')).list).at(-1));
}

async function boundAgent(ask: Ask) {
  const { id } = await madeBy(ask, 'POST aiagent/integration/agents', { ...agent, provider: 'coze', requestId: 'one' });
  await ask(`PUT aiagent/agent/${id}/external-binding`, {
    ...{ resourceType: 'workflow', resourceId: '12', versionPolicy: 'published', externalVersion: '', outputField: 'text' },
    inputs: [{ name: 'topic', label: '主题', type: 'string', required: true, options: [] }],
    connectionId: (await madeConnection(ask)).id,
    expectedRevision: 0,
  });
  return String(id);
}

const readRow = async (ask: Ask, path: string) => recordOrEmpty((await ask(`GET ${path}`)).data);

const press = async (name: string) => {
  const button = await screen.findByRole<HTMLButtonElement>('button', { name });
  await waitFor(() => expect(button.disabled).toBe(false));
  fireEvent.click(button);
};

async function fieldOf([label]: Field) {
  const field = await screen.findByLabelText<HTMLInputElement>(label);
  await waitFor(() => expect(field.matches(':disabled')).toBe(false));
  return field;
}

async function type(field: Field, value: unknown) {
  const element = await fieldOf(field);
  if (element.type !== 'checkbox') fireEvent.change(element, { target: { value } });
  else if (element.checked !== Boolean(value)) fireEvent.click(element);
}

/** The form in this window, and how often its user was asked. */
function openedForm({ at = '/', id = '', page, reopen, opens = [], fields, save, keep, read, write }: EditedForm) {
  const ask = vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  let kept = 0;
  return {
    questions: () => kept + ask.mock.calls.filter(([, answer]) => answer === '按我的填写保存').length,
    /** Gives what stands in the first field. */
    async open() {
      cleanup();
      reopen?.();
      render(
        <MemoryRouter initialEntries={[at.replace(/:\w+/, id)]}>
          <Routes>
            <Route path={at} element={page} />
            <Route path="*" element={null} />
          </Routes>
        </MemoryRouter>,
      );
      for (const button of opens) await press(button);
      const { type: kind, checked, value } = await fieldOf(fields[0]);
      return kind === 'checkbox' ? checked : value;
    },
    writeElsewhere: async (change: Row) => expect(await write(change)).toMatchObject({ code: 0 }),
    /** Saves, once more where the page asks first, until the record has these values. */
    async save(...values: readonly unknown[]) {
      for (const button of save) await press(button);
      await vi.waitFor(async () => {
        if (keep && screen.queryByRole('button', { name: keep[0] })) {
          kept += 1;
          for (const button of [...keep, ...save]) await press(button);
        }
        const record = await read();
        expect(fields.map(([, name]) => String(record[name]))).toEqual(values.map(String));
      });
    },
  };
}

async function tellStory(form: EditedForm) {
  const [field, other] = form.fields;
  const [, name, first, second, third] = field;
  const [, otherName, otherFirst, otherSecond] = other;
  const always = form.asksAlways ? 1 : 0;
  const { open, writeElsewhere, save, questions } = openedForm(form);

  await open();
  await type(field, first);
  await writeElsewhere({ [otherName]: otherFirst });
  await save(first, otherFirst);
  expect(questions(), 'after another field was changed elsewhere').toBe(always);

  // A switch has no third side.
  if (third !== undefined) {
    await open();
    await type(field, third);
    await writeElsewhere({ [name]: second });
    await save(third, otherFirst);
    expect(questions(), 'after the same field was changed elsewhere').toBe(always + 1);
  }

  const asked = questions();
  const before = await open();
  await type(field, first);
  await type(field, before);
  await writeElsewhere({ [name]: second });
  await type(other, otherSecond);
  await save(second, otherSecond);
  expect(questions(), 'after a field was changed back').toBe(asked + always);
}

test.each(Object.entries(forms))(
  'a form that stood open saves only what its user has changed: %s',
  { timeout: storiesTimeout },
  (_name, openForm) => withLinMu(async (service) => tellStory(await openForm(await playedBy(service, 'linMu'), service))),
);
