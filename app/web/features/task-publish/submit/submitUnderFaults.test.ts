import { test, vi } from 'vitest';
import { filledDraft } from '#web/features/task-publish/testPublish.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { testCommand } from '#web/testCommand.ts';
import type { Call } from '#web/testService.ts';
import { createNodeConfirmController } from './nodeConfirmController.ts';
import { createSubmissionController } from './submissionController.ts';

// A busy machine takes its time for this many stories.
vi.setConfig({ testTimeout: 120_000 });

const link = { sessionId: '5', taskId: '20' };
const draft = { ...filledDraft, budget: '1000', planMarkdown: '先整理，再翻译' };

const session = {
  ...link,
  publishRevision: 3,
  createForm: {
    ...draft,
    difficultyLevel: draft.difficulty,
    clientMemo: draft.privateRemark,
  },
  launch: { inputBody: draft.goal, thinkingDepth: draft.thinkingDepth },
  solutionPlan: { planMarkdown: draft.planMarkdown, humanConfirmationStatus: 'confirmed' },
};

/** The task and its session, before and after the command. */
function answerTo({ path, method }: Call, submitted: object | undefined) {
  if (path.endsWith('/active')) return session;
  if (path.endsWith('/node-drafts') || method === 'POST') return [];
  const task = { id: link.taskId, ownerUserId: currentUserId(), taskMode: 'market', publishVisibility: 'market', budgetAmount: 1000 };
  return { ...task, workflowState: 'human_editing', ...(submitted && { workflowState: 'pending_publish_review', ...submitted }) };
}

/** Each press of the button begins with what the screen shows by then. */
function pressing<Controller extends ReturnType<typeof createNodeConfirmController> | ReturnType<typeof createSubmissionController>>(
  controller: Controller,
  submit: (choice: number) => Promise<boolean>,
) {
  let chosen = 0;
  return {
    ...controller,
    async begin(choice: number) {
      chosen = choice;
      await controller.read();
      await submit(choice);
    },
    async resume() {
      await controller.read();
      if (controller.getState().held) await controller.recover();
      if (controller.getState().phase === 'ready') await submit(chosen);
    },
    check: controller.read,
  };
}

const shared = {
  isSingle: true,
  receipt: () => undefined,
} as const;

test('whatever happens on the way, nodes are confirmed once, and shown only when read back', () =>
  testCommand(
    {
      ...shared,
      open() {
        const controller = createNodeConfirmController(link);
        return pressing(controller, (choice) =>
          controller.confirm(draft, { inviteUserIds: '', revisionLimit: String(choice), deliveryDays: '9', delivery: 'whole' }, () => {}),
        );
      },
      begin: (controller, choice) => controller.begin(choice),
      isCommand: ({ path }) => path.endsWith('/nodes/confirm'),
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      records: ([effect], call) => answerTo(call, effect && JSON.parse(effect.call.body)),
    },
    { numRuns: 150 },
  ));

test('whatever happens on the way, a task is sent to its review once, and shown only when read back', () =>
  testCommand(
    {
      ...shared,
      open() {
        const controller = createSubmissionController(link);
        return pressing(controller, () => controller.submit(draft, () => {}));
      },
      begin: (controller, choice) => controller.begin(choice),
      isCommand: ({ path }) => path.endsWith('/submit-async'),
      shownDone: (controller) => controller.getState().confirmed?.requestId,
      records: ([effect], call) => answerTo(call, effect && { publishGeneration: { state: 'queued' } }),
    },
    { numRuns: 150 },
  ));
