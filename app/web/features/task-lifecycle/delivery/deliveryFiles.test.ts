import { expect, test, vi } from 'vitest';
import { clearSession, saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createDeliveryFiles } from './deliveryFiles.ts';
import { type DeliveryMaterial, deliveryMaterialsApi } from './deliveryMaterials.ts';
import { createNodeDeliveryController } from './nodeDeliveryController.ts';

const node = { id: '501', taskId: '9001', ownerUserId: '7', workflowState: 'running' };
const task = { taskId: '9001', taskMode: 'market', taskWorkflowState: 'in_progress', publishReviewStatus: 2, paymentStatus: 1 };
const signIn = () => saveSignInSession({ accessToken: 'a', refreshToken: 'r', userId: '7' });

test('whoever is signed out while their files go up finds each named that is missing', async () => {
  signIn();
  serve(({ path }) => {
    if (path.endsWith('/mine/page')) return json({ code: 0, data: { list: [node], total: 1 } });
    return json({ code: 0, data: path.endsWith('/agent-runs') ? { nodeId: '501', bound: false, runs: [] } : task });
  });
  const controller = createNodeDeliveryController('9001', '501');
  await controller.refresh();
  const files = createDeliveryFiles('501', controller);
  const upload = vi.spyOn(deliveryMaterialsApi, 'upload').mockImplementation(async ({ name }): Promise<DeliveryMaterial> => {
    if (name === '空.txt') throw new Error('请选择20MB以内的非空文件');
    if (name === '二.txt') clearSession();
    return { type: 'upload', id: '9', name };
  });
  await files.upload(['空.txt', '一.txt', '二.txt', '三.txt', '四.txt'].map((name) => new File([name], name)));
  signIn();
  expect([upload.mock.calls.length, controller.getState().draft?.files.map(({ name }) => name)]).toEqual([3, ['一.txt']]);
  expect(files.getState()).toEqual({
    busy: false,
    error: '空.txt：请选择20MB以内的非空文件；二.txt：登录状态已变化，请重新登录后上传。排在后面的文件没有上传，请重新选择：三.txt、四.txt',
  });
});
