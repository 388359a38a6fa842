import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { type TriedWrite, tryLookAlikes } from '#web/testLookAlikes.ts';
import { startBinding } from './integrations/bindingForm.ts';
import { ExternalBindingEditor } from './integrations/ExternalBindingEditor.tsx';
import { ExternalDistributionPage } from './integrations/ExternalDistributionPage.tsx';
import { toBinding } from './integrations/integrationRecords.ts';
import { saveSetup } from './local/saveSetup.ts';
import { toOwnAgent } from './ownAgents.ts';
import { AgentListingEditor } from './registration/AgentListingEditor.tsx';
import { blankAgentListing } from './registration/agentListingForm.ts';
import { createConfigController, draftOf } from './registration/configController.ts';
import { createOutsideRegistration, createRegistrationCommand } from './registration/registrationCommand.ts';
import { registryOperations } from './registry/registryOperations.ts';
import { createRegistryController } from './registryController.ts';

const config = {
  agentCode: 'document-helper',
  displayName: '资料助手',
  codexModel: 'gpt-5-codex',
  publicDesc: '整理表格',
  sandboxMode: 'read-only',
  declaredAuthMode: 'chatgpt',
  reasoningEffort: 'low',
};
const agent = { ...config, id: 41, revision: 0, agentStatus: 1 };
const outside = { agentCode: 'copy-helper', displayName: '文案助手', publicDesc: '写标题', provider: 'dify' };
const pageOf = (...list: readonly (object | undefined)[]) => ({ list: list.filter(Boolean), total: list.filter(Boolean).length });

const registration = (open: typeof createRegistrationCommand | typeof createOutsideRegistration, wanted: object, made: object) => ({
  made,
  isSingle: true,
  answer: (one: object | undefined) => pageOf(one),
  async write() {
    const command = open();
    await command.make(wanted);
    return command.take() !== undefined;
  },
});

type Operations = ReturnType<typeof registryOperations>;
const hosted = { id: 42, displayName: '文案助手', executionType: 'dify', listingId: 8 };

/** What its owner does with an agent that runs elsewhere. */
const inRegistry = (
  before: object,
  press: (operations: Operations, agent: ReturnType<typeof toOwnAgent>) => Promise<unknown>,
  made: object,
  others: readonly object[],
): TriedWrite<object> => ({
  made,
  others,
  isSingle: true,
  answer: (after) => pageOf(after && 'id' in after ? after : after ? undefined : { ...hosted, ...before }),
  async write() {
    const controller = createRegistryController();
    await press(registryOperations(controller), toOwnAgent({ ...hosted, ...before }));
    return controller.getState().outcome?.isError !== true;
  },
});

const listing = {
  title: '商品文案',
  summary: '按商品名称写出标题'.repeat(5),
  price: '60',
  tags: '文案，电商，家居',
  taskTypes: '文案撰写',
};
const listed = {
  ...{ title: listing.title, summary: listing.summary, priceFloorAmount: '60.00' },
  ...{ tagsJson: ['文案', '电商', '家居'], taskTypes: ['文案撰写'], contentTypes: ['text'] },
};
const keptForm = (name: string) => storedRecord('session', `telvaro-fields-v1:7:${name}:41`, (value) => value);

/** Saves what was typed into a form at an earlier visit. */
async function submitKept(name: string, edits: object, form: ReactElement, button: string): Promise<boolean> {
  keptForm(name).write(edits);
  render(form, { wrapper: MemoryRouter });
  const submit = screen.getByRole('button', { name: button });
  await waitFor(() => expect(submit).toHaveProperty('disabled', false));
  fireEvent.click(submit);
  // What the records hold by now is dropped from the form, too, though nobody knows whose it is.
  const isFailed = () => screen.queryByText(/网络连接失败/) !== null;
  await waitFor(() => expect(keptForm(name).read() === undefined || isFailed()).toBe(true));
  const isDone = !isFailed();
  cleanup();
  return isDone;
}

const service = {
  ...{ configured: true, connectionId: '3', resourceType: 'workflow', resourceId: '9', versionPolicy: 'pinned', externalVersion: '2' },
  ...{ outputField: 'text', inputs: [{ name: 'topic', label: '主题', type: 'string', required: true }] },
  agent: { executionType: 'coze' },
};
const outsideShown = { ...hosted, externalChannels: ['coze'], externalRightsConfirmed: 1 };
const channels = (workbuddy: boolean) => ({ coze: true, workbuddy });

const writes: Readonly<Record<string, TriedWrite<object>>> = {
  'an agent on this computer': registration(createRegistrationCommand, config, agent),
  'an agent of another platform': registration(createOutsideRegistration, outside, {
    ...{ id: 42, agentCode: 'copy-helper', displayName: '文案助手', publicDesc: '写标题', executionType: 'dify' },
  }),
  'an agent that is set up in one go': {
    made: agent,
    isSingle: true,
    answer: (one) => pageOf(one),
    write: () =>
      saveSetup({ config, seen: config, revision: 0 }, () => {}).then(
        () => true,
        () => false,
      ),
  },
  'a new configuration': {
    made: { ...agent, displayName: '表格助手', reasoningEffort: 'high', revision: 1 },
    others: [{ ...agent, revision: 1 }],
    isSingle: true,
    answer: (after) => after ?? agent,
    async write() {
      const controller = createConfigController('41');
      const seen = await controller.refresh();
      const onSaved = vi.fn();
      const draft = seen && draftOf(seen);
      if (draft)
        await controller.save({ ...draft, config: { ...draft.config, displayName: '表格助手', reasoningEffort: 'high' } }, onSaved);
      return onSaved.mock.calls.length > 0;
    },
  },
  'a service that is submitted': {
    made: listed,
    isSingle: true,
    answer: (there, { path }) =>
      path.endsWith('/market/8') ? there : { ...agent, ...(there && { listingId: 8, listingReviewStatus: 1 }) },
    async write() {
      const before = { ...blankAgentListing, title: agent.displayName, summary: agent.publicDesc };
      const edits = { before, typed: { ...listing, contentTypes: ['text'] } };
      return submitKept('agent-listing', edits, <AgentListingEditor agentId="41" />, '提交上架审核');
    },
  },
  'what an agent calls on its platform': {
    made: { ...service, resourceId: '10', outputField: 'answer' },
    isSingle: true,
    answer: (after, { path }) => (path.endsWith('/external-binding') ? (after ?? service) : { list: [{ id: '3', provider: 'coze' }] }),
    write() {
      const before = startBinding(toBinding(service));
      const edits = { before, typed: { ...before, resourceId: '10', outputField: 'answer' } };
      return submitKept('agent-binding', edits, <ExternalBindingEditor agentId="41" />, '保存并试运行');
    },
  },
  'where else an agent is shown': {
    made: { ...outsideShown, externalChannels: ['coze', 'workbuddy'] },
    others: [{ ...outsideShown, externalChannels: ['coze', 'workbuddy'], externalRightsConfirmed: 0 }],
    isSingle: true,
    answer: (after, { path }) => (path.endsWith('/41') ? (after ?? outsideShown) : { list: [] }),
    write() {
      const before = { isShownAt: channels(false), isConfirmed: true, reviewRevision: 0 };
      const edits = { before, typed: { ...before, isShownAt: channels(true) } };
      return submitKept('agent-distribution', edits, <ExternalDistributionPage agentId="41" />, '保存分发范围');
    },
  },
  'an agent that is enabled': inRegistry({ agentStatus: 2 }, (operations, one) => operations.toggle(one), { ...hosted, agentStatus: 1 }, [
    { ...hosted, agentStatus: 3 },
  ]),
  'an agent that is disabled': inRegistry({ agentStatus: 1 }, (operations, one) => operations.toggle(one), { ...hosted, agentStatus: 2 }, [
    { ...hosted, agentStatus: 1 },
  ]),
  'a service in the market': inRegistry(
    { agentStatus: 1, listingState: 'delisted' },
    (operations, one) => operations.setListed(one, 'publish'),
    { ...hosted, agentStatus: 1, listingState: 'listed' },
    [{ ...hosted, agentStatus: 1, listingState: 'suspended' }],
  ),
  'an agent that is deleted': inRegistry({ agentStatus: 2, listingId: '' }, (operations, one) => operations.remove(one), { isGone: true }, [
    { ...hosted, agentStatus: 2 },
  ]),
};

test.each(Object.entries(writes))('nothing but what it leaves passes for %s whose answer was lost', (_name, write) => {
  vi.spyOn(businessDialog, 'confirm').mockResolvedValue(true);
  return tryLookAlikes(write);
});
