import { expect, onTestFinished, test, vi } from 'vitest';
import { lost, material, openAccount, refusal } from '#web/features/task-publish/testAccount.ts';
import { onToast } from '#web/shared/feedback/toasts.ts';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { previewOf } from './materialPreview.ts';
import { createMaterialsController, precheckAttachments } from './materialsController.ts';

const fileOf = (name: string) => new File([name], name);

async function openMaterials(names: readonly string[] = [], sessionId: '5' | '' = '5') {
  const account = openAccount({ attachments: names.map((name, at) => material(at + 101, name)) });
  const materials = createMaterialsController(sessionId);
  await materials.read();
  const upload = (...files: string[]) => {
    account.uploads = [...files];
    return materials.upload(files.map(fileOf));
  };
  return { account, materials, upload, rows: () => materials.getState().active?.attachments.map(({ name }) => name) };
}

const mebibytes = (count: number) => count * 1024 * 1024;

test.each([
  ['', [{ name: '说明.PDF', size: mebibytes(20) }], 9],
  ['', [{ name: `${'长'.repeat(176)}.txt`, size: 1 }], 0],
  ['文件名无效或超过 180 个字符。', [{ name: `${'长'.repeat(177)}.txt`, size: 1 }], 0],
  ['文件名无效或超过 180 个字符。', [{ name: '../a.txt', size: 1 }], 0],
  ['不能上传空文件。', [{ name: 'a.txt', size: 0 }], 0],
  ['单个附件不能超过 20 MiB。', [{ name: 'a.txt', size: mebibytes(20) + 1 }], 0],
  ['请选择图片、PDF、Office 文档或 TXT。', [{ name: 'a.exe', size: 1 }], 0],
  ['每个发布会话最多 10 个附件，请先移除不需要的材料。', [1, 2, 3].map((at) => ({ name: `${at}.txt`, size: 1 })), 8],
])('%s', (text, files, count) => {
  expect(precheckAttachments(files, count)).toBe(text);
});

test('one file that does not fit is named, and keeps all of them from being sent', async () => {
  const { materials, upload, rows } = await openMaterials();
  expect([await upload('a.txt', 'b.exe', 'c.txt'), rows()]).toEqual([false, []]);
  expect(materials.getState().error).toBe('b.exe：请选择图片、PDF、Office 文档或 TXT。');
});

test('files go up one after the other, and a refused one stops those behind it, which are named', async () => {
  const { account, materials, upload, rows } = await openMaterials();
  account.faults['POST attachment'] = [{ after: true, answer: () => new Response('{"code":0,"data":{"resourceId":1,"sessionId":5}}') }];
  account.faults['POST attachment'].push({ answer: refusal(400, '文件类型不支持') });
  const toasts: string[] = [];
  onTestFinished(onToast(({ message }) => void toasts.push(message)));
  expect([await upload('a.txt', 'b.txt', 'c.txt'), rows(), account.uploads]).toEqual([false, ['a.txt'], ['b.txt', 'c.txt']]);
  const error = 'b.txt：文件类型不支持。排在后面的文件没有上传，请重新选择：c.txt';
  expect(materials.getState()).toMatchObject({ phase: 'ready', error, notice: '' });
  // Nobody looks at the page here.
  expect(toasts).toEqual([expect.stringContaining(error)]);
  expect([await upload('c.txt'), rows()]).toEqual([true, ['a.txt', 'c.txt']]);
});

test.each([
  ['as the first file arrives', true, 'b.txt：登录状态已变化，请重新登录后上传。排在后面的文件没有上传，请重新选择：c.txt'],
  ['before one has arrived', false, 'a.txt：登录状态已变化，请重新登录后上传。排在后面的文件没有上传，请重新选择：b.txt、c.txt'],
])('whoever is signed out %s finds each named that is missing when they are back, and nobody else is told', async (_when, after, named) => {
  const { account, materials, upload } = await openMaterials();
  const told = vi.fn();
  onTestFinished(onToast(told));
  const leave = () => {
    clearSession();
    return lost();
  };
  account.faults['POST attachment'] = [{ after, answer: leave }];
  await upload('a.txt', 'b.txt', 'c.txt');
  saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });
  await materials.read();
  const unsettled = '操作结果尚未确认。不会自动重发；请核对账号材料列表。';
  expect([materials.getState().error, told.mock.calls]).toEqual([unsettled + named, []]);
});

test('a file whose upload had no answer is taken over once the user has found it in the list', async () => {
  const { account, materials, upload } = await openMaterials(['a.txt']);
  account.faults['POST attachment'] = [{ after: true, answer: lost }];
  expect([await upload('a.txt'), materials.getState().phase]).toEqual([false, 'unknown']);
  expect(await materials.acceptDisplayedResource('1')).toBe(false);
  await materials.read();
  expect(materials.getState()).toMatchObject({ phase: 'unknown', error: '操作结果尚未确认。不会自动重发；请核对账号材料列表。' });
  expect([await materials.acceptDisplayedResource('101'), materials.getState().error]).toEqual([false, '该材料与本次待核对文件不一致。']);
  expect([await materials.acceptDisplayedResource('1'), materials.getState().phase]).toEqual([true, 'ready']);
});

test.each([
  ['by another name has arrived all the same', '说明.txt', true, 'ready'],
  ['and that lacks its end has not', '说明.txt，全文', false, 'unknown'],
])('a file that the service keeps %s', async (_what, content, isThere, phase) => {
  const { account, materials, rows } = await openMaterials();
  account.uploads = ['说明.txt'];
  expect([await materials.upload([new File([content], ' 说明.txt')]), materials.getState().phase]).toEqual([isThere, phase]);
  expect(rows()).toEqual(isThere ? ['说明.txt'] : []);
});

test('a file that never arrived can be sent again, and a removal that had no answer is settled by reading', async () => {
  const { account, materials, upload, rows } = await openMaterials();
  account.faults['POST attachment'] = [{ answer: lost }];
  await upload('a.txt');
  await materials.read();
  expect([await upload('a.txt'), rows()]).toEqual([true, ['a.txt']]);
  account.faults['DELETE 1'] = [{ after: true, answer: lost }];
  expect([await materials.remove('1'), materials.getState().phase]).toEqual([false, 'unknown']);
  await materials.read();
  expect([materials.getState().notice, rows()]).toEqual(['操作结果已重新读取确认。', []]);
});

test('a list that has changed elsewhere is shown before anything is done with it', async () => {
  const { account, materials, rows } = await openMaterials(['a.txt', 'b.txt']);
  account.put({ attachments: [material(102, 'b.txt')] });
  expect([await materials.remove('101'), account.writes, rows()]).toEqual([false, [], ['b.txt']]);
  expect(materials.getState()).toMatchObject({ phase: 'blocked', error: '材料或发布进度已在其他页面变化，请重新读取后再操作。' });
});

test('files go up while the talk about the task goes on', async () => {
  const { account, upload, rows } = await openMaterials();
  account.put({ createForm: { title: '官网' } });
  expect([await upload('a.txt'), rows()]).toEqual([true, ['a.txt']]);
});

test('another session’s files are not shown', async () => {
  const { materials } = await openMaterials(['a.txt'], '');
  expect(materials.getState()).toMatchObject({
    active: undefined,
    phase: 'error',
    error: '当前发布会话已变化。本机输入保留，请回任务信息页明确选择要继续的草稿。',
  });
});

test('only what a file really is can be previewed', async () => {
  const png = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10, 1]);
  expect(await previewOf(new Blob([png]), 'a.PNG')).toEqual({ image: expect.objectContaining({ type: 'image/png', size: 9 }) });
  expect(await previewOf(new Blob(['<svg>']), 'a.png')).toEqual({ text: '此文件类型请使用“下载查看”保存后，在对应应用中打开。' });
  const long = await previewOf(new Blob(['术'.repeat(20_000)]), 'a.txt');
  expect(long).toEqual({ text: `${'术'.repeat(10_922)}\n（仅预览前 32 KiB，请下载查看全文。）` });
});
