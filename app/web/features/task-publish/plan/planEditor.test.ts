import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { lost, openAccount, refusal } from '#web/features/task-publish/testAccount.ts';
import { onToast } from '#web/shared/ui/toasts.ts';
import { createPlanEditorController, type PlanChange, usePlanEditor } from './planEditor.ts';

const confirmed = { planMarkdown: '旧方案', humanConfirmationStatus: 'confirmed' };

const link = { enabled: true, sessionId: '5', taskId: '20' };

async function openEditor(fields = {}) {
  const account = openAccount({ solutionPlan: { ...confirmed, humanConfirmationStatus: 'pending' }, ...fields });
  const accepted: PlanChange[] = [];
  const editor = createPlanEditorController(link, () => ({
    ...link,
    beforeAdopt: () => undefined,
    accepted: (_session, change) => accepted.push(change),
  }));
  await editor.read();
  return { account, editor, accepted };
}

test('a plan is saved with what was suggested along with it, confirmed, and not confirmed twice', async () => {
  const { account, editor, accepted } = await openEditor({ solutionPlan: { ...confirmed, agentRole: 'planner' } });
  expect(await editor.save('新方案')).toBe(true);
  expect(account.session.solutionPlan).toEqual({ planMarkdown: '新方案', humanConfirmationStatus: 'pending', agentRole: 'planner' });
  expect(await editor.confirm('新方案')).toBe(true);
  expect(await editor.confirm('新方案')).toBe(true);
  expect([account.writes, accepted]).toEqual([
    ['solution-plan', 'confirm'],
    ['save', 'confirm', 'confirm'],
  ]);
  expect(editor.getState().notice).toBe('服务端已确认此方案，任务尚未发布。');
});

test('what does not fit to the account’s plan is refused without a request, and can be mended at once', async () => {
  const { account, editor } = await openEditor();
  expect([await editor.save(' '), await editor.confirm('新方案'), await editor.generate('新方案')]).toEqual([false, false, false]);
  expect(account.writes).toEqual([]);
  expect(editor.getState()).toMatchObject({ phase: 'ready', error: '请先保存方案修改，或采用账号正文后再重新生成。' });
});

test.each([
  ['arrived', true, 'ready', '', ['save']],
  ['never arrived', false, 'ready', '尚未确认写入结果，正文保留，不会自动重复保存或确认。', []],
])('a save without an answer that %s is settled by reading, and never blocks the next one', async (_name, after, phase, error, known) => {
  const { account, editor, accepted } = await openEditor();
  account.faults['PUT solution-plan'] = [{ after, answer: lost }];
  expect(await editor.save('新方案')).toBe(false);
  expect([editor.getState().phase, await editor.save('新方案')]).toEqual(['unknown', false]);
  account.faults['GET active'] = [{ answer: refusal(429) }];
  await editor.read();
  expect(editor.getState().phase).toBe('unknown');
  await editor.read();
  expect([editor.getState(), accepted]).toEqual([expect.objectContaining({ phase, error }), known]);
  expect(await editor.save('更新的方案')).toBe(true);
});

test('a save that another window has overtaken leaves the choice to the user', async () => {
  const { account, editor, accepted } = await openEditor();
  account.faults['PUT solution-plan'] = [{ answer: lost }];
  await editor.save('新方案');
  account.put({ solutionPlan: { ...confirmed, planMarkdown: '别处的方案' } });
  expect([await editor.read(), editor.getState().phase]).toEqual([false, 'conflict']);
  expect([await editor.adopt(), accepted]).toEqual([true, ['adopt']]);
});

test('what another window has saved is not overwritten unseen', async () => {
  const { account, editor } = await openEditor();
  account.put({ createForm: { budget: '900' } });
  expect([await editor.save('新方案'), account.writes]).toEqual([false, []]);
  expect(editor.getState()).toMatchObject({ phase: 'conflict', active: { createForm: { budget: '900' } } });
});

test.each([
  [500, '任务已进入审核或执行，只能查看，不能修改方案', 'blocked'],
  [500, '方案版本已更新，请重新读取后再编辑', 'conflict'],
  [400, '任务已进入审核或执行，只能查看，不能修改方案', 'error'],
  [409, '已变化', 'conflict'],
  [500, '系统异常', 'unknown'],
])('a refusal %i "%s" ends in the phase %s', async (code, text, phase) => {
  const { account, editor } = await openEditor();
  account.faults['PUT solution-plan'] = [{ answer: refusal(code, text) }];
  await editor.save('新方案');
  expect(editor.getState()).toMatchObject({ phase, error: text });
});

test('the assistant asks for more before it writes a plan, and says when it wrote the same', async () => {
  const { account, editor } = await openEditor();
  account.run.answer = { ok: false, status: 'need_input', message: '请补充目标' };
  expect([await editor.generate('旧方案'), editor.getState().phase, editor.getState().error]).toEqual([false, 'ready', '请补充目标']);
  account.run.answer = { ok: true };
  expect(await editor.generate('旧方案')).toBe(true);
  account.faults['POST agent-run'] = [{ answer: lost }];
  await editor.generate('旧方案');
  expect([await editor.read(), editor.getState().notice]).toEqual([
    true,
    '未确认本次是否已重新生成：账号方案与生成前一致，可核对后再次生成。',
  ]);
});

test('a task under review keeps its plan', async () => {
  const { account, editor } = await openEditor();
  account.taskState = 'validating';
  expect([await editor.save('新方案'), editor.getState().phase, account.writes]).toEqual([false, 'blocked', []]);
});

test('a plan is saved though its view is left at once, and its writer is told where they are', async () => {
  const account = openAccount({ solutionPlan: confirmed });
  const told: string[] = [];
  onTestFinished(onToast(({ message }) => told.push(message)));
  const accepted = vi.fn();
  const { result, unmount } = renderHook(() => usePlanEditor({ ...link, beforeAdopt: () => undefined, accepted }));
  await waitFor(() => expect(result.current.phase).toBe('ready'));
  const saving = result.current.save('新方案');
  unmount();
  expect([await saving, account.writes, accepted.mock.calls]).toEqual([true, ['solution-plan'], []]);
  expect(told).toEqual(['方案已保存到账号并回读，需重新人工确认。']);
});

test('whoever stays is told by the page alone, though a confirmed plan is followed no further', async () => {
  openAccount({ solutionPlan: { ...confirmed, humanConfirmationStatus: 'pending' } });
  const told = vi.fn();
  onTestFinished(onToast(told));
  const accepted = () => rerender(false);
  const { result, rerender } = renderHook(
    (enabled: boolean) => usePlanEditor({ ...link, enabled, beforeAdopt: () => undefined, accepted }),
    { initialProps: true },
  );
  await waitFor(() => expect(result.current.phase).toBe('ready'));
  await act(() => result.current.confirm('旧方案'));
  expect([result.current.notice, told.mock.calls]).toEqual(['服务端已确认此方案，任务尚未发布。', []]);
});
