import fc from 'fast-check';
import { expect, test } from 'vitest';
import { saveTaskPublishDraft } from '#web/features/task-publish/draftStore.ts';
import { createAccountDraft } from '#web/features/task-publish/entry/accountDraft.ts';
import { createPublishPageController } from '#web/features/task-publish/entry/publishPageController.ts';
import { hasRivalNodes } from '#web/features/task-publish/planDraft.ts';
import { toPublishSession } from '#web/features/task-publish/publishRecords.ts';
import {
  createBlankTaskPublishDraft,
  createBlankTaskPublishNode,
  type TaskPublishDraftNode,
} from '#web/features/task-publish/taskDraft.ts';
import { lost, openAccount } from '#web/features/task-publish/testAccount.ts';
import { rebaseEdits } from '#web/shared/commands/mergeEdits.ts';
import { draftInTalk } from './chatView.ts';
import { createTaskChatController } from './taskChatController.ts';

type Nodes = readonly TaskPublishDraftNode[];

/** A node of which each text begins with its name. */
const nodeOf = (name: string, seq: number): TaskPublishDraftNode => ({
  ...createBlankTaskPublishNode(seq),
  nodeTitle: name,
  expectedOutput: `${name}交付`,
  deliveryDays: '3',
  timeRequirement: '领取后 3 天内交付',
});

/** One of the two ways of publishing. Both write on the draft of this computer, and only one is open. */
async function openView(view: 'plan' | 'chat') {
  const page = createPublishPageController(view);
  const account = createAccountDraft(page);
  const { controller } = account;
  const stops = [account.subscribe(() => undefined), account.stop];
  await account.read();
  const chat = view === 'chat' ? createTaskChatController(account, page) : undefined;
  if (chat) stops.push(chat.subscribe(() => undefined));
  const unsaved = () => page.getState().draft.unsavedNodes;
  const stored = () => draftInTalk(page.getState().draft, controller.getState().session).nodes;
  const nodes = () => (chat ? (unsaved()?.edited ?? stored()) : page.getState().draft.nodes);
  return {
    page,
    controller,
    isTalk: chat !== undefined,
    nodes,
    change: (edited: Nodes) =>
      chat ? chat.decide({ unsavedNodes: { base: unsaved()?.base ?? stored(), edited } }) : page.applyDraftEdit({ nodes: edited }),
    /** Whoever is asked whether to write over another window's nodes takes those. */
    async save() {
      const { draft } = page.getState();
      const shown = { ...draft, nodes: nodes(), serverNodes: chat ? unsaved()?.base : draft.serverNodes };
      const isRival = hasRivalNodes(shown, controller.getState().session);
      if (isRival) await (chat ? chat.adopt('nodes', { nodes: nodes() }) : account.parts.adopt('nodes'));
      else await (chat ? chat.writePart('saveNodes', { nodes: nodes() }) : account.parts.write('saveNodes'));
      await account.read('nodes');
    },
    follow() {
      const { session } = controller.getState();
      if (session) chat?.follow(session);
    },
    close() {
      for (const stop of stops) stop();
    },
  };
}

const newNames = '丁戊己庚辛壬癸子丑寅卯辰巳午未';
const steps = [
  'other view',
  'rename',
  'write in its form',
  'take out the last',
  'add',
  'save',
  'rename elsewhere',
  'replace elsewhere',
] as const;
const story = fc.array(
  fc.record({ step: fc.constantFrom(...steps), at: fc.nat(2), fate: fc.constantFrom('arrives', 'arrives', 'no answer', 'is lost') }),
  { minLength: 3, maxLength: 15 },
);

test('whatever is done in form and talk by turns, nothing that is typed for one node gets into another one', async () => {
  const tale = fc.asyncProperty(story, async (events) => {
    localStorage.clear();
    sessionStorage.clear();
    const plan = { planMarkdown: '方案', humanConfirmationStatus: 'confirmed' };
    const form = { title: '翻译', skippedFields: 'budget' };
    const account = openAccount({
      solutionPlan: plan,
      createForm: form,
      nodeDrafts: ['甲', '乙', '丙'].map((name, at) => nodeOf(name, at + 1)),
    });
    const links = { serverSessionId: '5', serverTaskId: '20', serverPlanBody: '方案', serverForm: form };
    saveTaskPublishDraft({ ...createBlankTaskPublishDraft(), ...form, ...links, planMarkdown: '方案' });
    const storedNodes = () => toPublishSession(account.session).nodeDrafts;
    let view = await openView('plan');
    for (const [count, { step, at, fate }] of events.entries()) {
      const { page, nodes, change, isTalk } = view;
      const node = nodes()[at];
      const { nodeEdits } = page.getState().draft;
      account.faults = { 'PUT node-drafts': fate === 'arrives' ? [] : [{ after: fate === 'no answer', answer: lost }] };
      if (step === 'other view') {
        view.close();
        view = await openView(isTalk ? 'plan' : 'chat');
      } else if (step === 'rename' && node) {
        change(nodes().with(at, { ...node, nodeTitle: `${node.nodeTitle}${count}` }));
      } else if (step === 'write in its form' && node && !isTalk) {
        const { before, typed } = rebaseEdits(nodeEdits[node.id] ?? { before: node, typed: node }, node);
        const written = { ...typed, expectedOutput: `${typed.expectedOutput}${count}` };
        page.takeIn({ nodeEdits: { ...nodeEdits, [node.id]: { before, typed: written } } });
      } else if (step === 'take out the last') change(nodes().slice(0, -1));
      else if (step === 'add') change([...nodes(), nodeOf(newNames.charAt(count), nodes().length + 1)]);
      else if (step === 'save') await view.save();
      else if (step.endsWith('elsewhere')) {
        const changed = (row: object, title: string) =>
          step === 'rename elsewhere' ? { ...row, nodeTitle: `${title}别处` } : nodeOf(newNames.charAt(count), at + 1);
        account.put({ nodeDrafts: storedNodes().map((row, place) => (place === at ? changed(row, row.nodeTitle) : row)) });
        await view.controller.refresh(true);
      }
      view.follow();

      const { draft } = view.page.getState();
      const inForms = draft.nodes.map((known) => rebaseEdits(draft.nodeEdits[known.id] ?? { before: known, typed: known }, known).typed);
      for (const { nodeTitle, expectedOutput } of [...storedNodes(), ...view.nodes(), ...inForms])
        expect([step, expectedOutput.charAt(0)]).toEqual([step, nodeTitle.charAt(0)]);
      expect(new Set(view.nodes().map(({ id }) => id)).size).toBe(view.nodes().length);
    }
    view.close();
  });
  await fc.assert(tale, { numRuns: 100 });
});
