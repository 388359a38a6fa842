import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { communityPublishApi as api } from './communityPublishApi.ts';

const answering = (data: string) => serve(() => json(`{"code":0,"data":${data}}`));

test('what can be linked has a name and an id, however the service calls them', async () => {
  const calls = answering('[{"taskId":1961000000000000936,"taskName":"官网文案"},{"id":"7","name":"  "}]');
  expect(await api.referenceOptions('task')).toEqual([
    { id: '1961000000000000936', title: '官网文案' },
    { id: '7', title: '关联内容' },
  ]);
  expect(calls[0]?.query.get('type')).toBe('task');
  answering('[{"title":"没有编号"}]');
  await expect(api.referenceOptions('capability')).rejects.toThrow('业务编号无效');
});

test('the posts of an author are read by their older names too', async () => {
  answering('{"records":[{"postId":5,"content":"","status":"draft","updateTime":"2026-12-31 10:00"},{"id":6,"content":"正文"}]}');
  expect(await api.myPosts()).toEqual([
    { id: '5', content: '附件帖子', status: 'draft', updatedAt: '2026-12-31 10:00' },
    { id: '6', content: '正文', status: '', updatedAt: '' },
  ]);
});

test('an id that has lost digits is never sent', async () => {
  const calls = answering('null');
  await expect(api.ensure({ postId: Number('1961000000000000936') as unknown as string })).rejects.toThrow('业务编号精度丢失，请重新读取');
  await expect(api.getSession('07')).rejects.toThrow('业务编号无效');
  expect(calls).toEqual([]);
});

test('the reason of a rejection is not told of a post that is under review again', async () => {
  answering('{"postId":5,"status":"pending_review","rejectReason":"有联系方式","mediaUrls":[{"url":"/f/1.png"},"/f/2.png"]}');
  expect(await api.getPostDetail('5')).toMatchObject({ rejectReason: '', mediaUrls: ['/f/1.png', '/f/2.png'] });
});
