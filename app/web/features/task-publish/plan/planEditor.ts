import type { PanelOperation } from '#web/features/task-publish/publishPanel.ts';
import { isPlanConfirmedIn, type PublishSession, planTextOf } from '#web/features/task-publish/publishRecords.ts';
import { plannablePublishStates } from '#web/features/task-publish/publishTask.ts';
import { PublishBundleError, type PublishBundleTexts, readPublishBundle } from '#web/features/task-publish/readPublishBundle.ts';
import { createSessionPanel, type SessionPanelLink, useSessionPanel } from '#web/features/task-publish/sessionPanel.ts';
import { taskPublishApi } from '#web/features/task-publish/taskPublishApi.ts';
import { RequestError } from '#web/shared/api/requestError.ts';

export type PlanChange = PlanWrite['kind'] | 'adopt';

interface PlanWrite {
  readonly kind: 'save' | 'generate' | 'confirm';
  /** Empty for a plan that the service writes. */
  readonly text: string;
  /** The session's before the write. */
  readonly revision: string;
}

interface PlanEditorOptions extends SessionPanelLink {
  /** The account's text is about to take the place of the local one. */
  readonly beforeAdopt: () => void;
  /** The account was read, and may hold another plan than before. */
  readonly seen?: (session: PublishSession) => void;
  /** The account shows the change. */
  readonly accepted: (session: PublishSession, change: PlanChange) => void;
}

const notices: Readonly<Record<PlanChange, string>> = {
  confirm: '服务端已确认此方案，任务尚未发布。',
  save: '方案已保存到账号并回读，需重新人工确认。',
  generate: '方案已按任务信息重新生成并回读，请核对后人工确认；任务尚未发布。',
  adopt: '已采用账号正文，切换前本机输入已保留。',
};

const texts: PublishBundleTexts = {
  unlinked: '请先保存账号草稿或恢复指定任务，再编辑方案。',
  otherSession: '活动会话已变化，当前正文保留。请返回发布入口恢复此任务。',
  otherTask: '任务状态回读不一致。',
  closed: '任务已进入审核或执行，方案仅可查看。',
  unversioned: '账号方案没有版本编号，暂不能安全保存，请重新读取。',
};
const moved = ['conflict', '账号方案或任务字段已在其他页面更新；本机正文保留，请明确采用账号正文或重新读取后保存。'] as const;

/** The service refuses with these texts under the code of a failure, so the code alone would leave the outcome open. */
const refusals = new Map<string, 'conflict' | 'blocked'>([
  ['方案版本已更新，请重新读取后再编辑', 'conflict'],
  ['发布会话不存在或已失效', 'conflict'],
  ['任务已进入审核或执行，只能查看，不能修改方案', 'blocked'],
]);

export type PlanEditor = ReturnType<typeof usePlanEditor>;

export const usePlanEditor = (options: PlanEditorOptions) => useSessionPanel(options, createPlanEditorController);

/** The plan of a task in the account: saved, written by the service, and confirmed by its publisher. */
export function createPlanEditorController({ sessionId, taskId }: SessionPanelLink, callbacks: () => PlanEditorOptions | undefined) {
  const read = (signal: AbortSignal) => readPublishBundle({ sessionId, taskId, states: plannablePublishStates, texts, signal });
  const panel = createSessionPanel<PlanWrite>({ fallback: '操作失败，本机正文保留。', read, relevant: planAndTerms, moved });
  const { getState, pending, run, carriesOut, readUnmoved, isOpen, refuse } = panel;

  const send = <Answer>(operation: PanelOperation<PlanWrite>, write: PlanWrite, request: () => Promise<Answer>) =>
    operation.send(write, request).catch((failure: unknown) => {
      const phase = failure instanceof RequestError && failure.code === 500 ? refusals.get(failure.message) : undefined;
      if (!phase) throw failure;
      pending.remove();
      throw new PublishBundleError(phase, (failure as RequestError).message);
    });

  function accept(session: PublishSession, change: PlanChange, notice = notices[change]) {
    callbacks()?.accepted(session, change);
    pending.remove();
    return { active: session, notice };
  }

  /** Takes the change once the account shows it under a new revision. */
  async function readBack({ still, signal }: PanelOperation<PlanWrite>, write: PlanWrite, mismatch: string) {
    const session = await still(read(signal));
    if (!shows(session, write) || session.publishRevision === write.revision) throw new Error(mismatch);
    return accept(session, write.kind);
  }

  return {
    ...panel,
    async read(): Promise<boolean> {
      const isRead = await run(async ({ still, signal }) => {
        const session = await still(read(signal));
        const write = pending.read();
        if (!write) {
          callbacks()?.seen?.(session);
          return { active: session };
        }
        const isNewer = session.publishRevision !== write.revision;
        if (isNewer && shows(session, write)) return accept(session, write.kind);
        // Each save and each confirmation names its revision: what has not landed by now changes nothing any more unseen.
        pending.remove();
        const [phase, error] = moved;
        if (isNewer) return { active: session, phase, error };
        return write.kind === 'generate'
          ? { active: session, notice: '未确认本次是否已重新生成：账号方案与生成前一致，可核对后再次生成。' }
          : { active: session, error: '尚未确认写入结果，正文保留，不会自动重复保存或确认。' };
      });
      return isRead && getState().phase === 'ready';
    },

    async save(text: string): Promise<boolean> {
      if (!isOpen()) return false;
      if (!text.trim()) return refuse('请填写方案正文；暂不填写的发布分支待后续节点发布功能开放。');
      return carriesOut(async (operation) => {
        const { publishRevision: revision, solutionPlan } = await readUnmoved(operation);
        const write: PlanWrite = { kind: 'save', text, revision };
        const plan = { planMarkdown: text, expectedRevision: revision, ...solutionPlan?.suggestions };
        const { signal } = operation;
        const isSaved = await send(operation, write, () => taskPublishApi.putSolutionPlan(sessionId, plan, { signal }));
        if (!isSaved) throw new Error('方案保存回执不完整，请重新读取结果。');
        return readBack(operation, write, '方案正文或确认状态尚未回读一致，输入保留。');
      });
    },

    /** Has the service write the plan anew, out of the task's fields. `text`: the local one, which must not be lost by it. */
    async generate(text: string): Promise<boolean> {
      if (!isOpen()) return false;
      if (text !== planTextOf(getState().active)) return refuse('请先保存方案修改，或采用账号正文后再重新生成。');
      return carriesOut(async (operation) => {
        const { still, signal } = operation;
        const { publishRevision: revision } = await readUnmoved(operation);
        const write: PlanWrite = { kind: 'generate', text: '', revision };
        const stages = { sourceStage: 'launch', agentStage: 'plan' };
        const answer = await send(operation, write, () => taskPublishApi.runAgent(sessionId, { ...stages, signal }));
        const session = await still(read(signal));
        if (answer.ok === false || answer.status === 'need_input') {
          pending.remove();
          return { active: session, error: answer.message || '任务信息还不够，请补充后再生成。' };
        }
        const isNewer = session.publishRevision !== revision;
        if (!shows(session, write) || !(isNewer || answer.ok)) throw new Error('方案生成结果尚未回读一致，请重新读取。');
        const unchanged = '方案已按任务信息重新生成，内容与原方案一致；请核对后人工确认，任务尚未发布。';
        return accept(session, 'generate', isNewer ? undefined : unchanged);
      });
    },

    async confirm(text: string): Promise<boolean> {
      if (!isOpen()) return false;
      if (!text.trim() || text !== planTextOf(getState().active)) return refuse('本机正文尚未保存到账号，请先保存方案。');
      return carriesOut(async (operation) => {
        const session = await readUnmoved(operation);
        if (isPlanConfirmedIn(session)) return accept(session, 'confirm');
        const { publishRevision: expectedRevision } = session;
        const write: PlanWrite = { kind: 'confirm', text, revision: expectedRevision };
        const { signal } = operation;
        const note = '发布者已逐项检查本次方案正文';
        const plan = await send(operation, write, () => taskPublishApi.confirmPlan(sessionId, true, note, { expectedRevision, signal }));
        if (plan.humanConfirmationStatus !== 'confirmed' || plan.planMarkdown !== text) throw new Error('人工确认回执不完整，请重新读取。');
        return readBack(operation, write, '人工确认状态尚未回读一致，不推进下一步。');
      });
    },

    /** Takes the account's text in place of the local one. Writes nothing to the account. */
    adopt: async (): Promise<boolean> =>
      pending.read() === undefined &&
      carriesOut(async (operation) => {
        const session = await readUnmoved(operation);
        callbacks()?.beforeAdopt();
        return accept(session, 'adopt');
      }),
  };
}

/** A plan rests on the task's fields. */
export const planAndTerms = ({ sessionId, taskId, publishRevision, solutionPlan, createForm, launch }: PublishSession) => ({
  sessionId,
  taskId,
  publishRevision,
  solutionPlan,
  createForm,
  launch,
});

/** Whether the write can have led to what the account shows. */
function shows(session: PublishSession, { kind, text }: PlanWrite): boolean {
  const plan = planTextOf(session);
  const isAsWritten = kind === 'generate' ? plan.trim() !== '' : plan === text;
  return isAsWritten && isPlanConfirmedIn(session) === (kind === 'confirm');
}
