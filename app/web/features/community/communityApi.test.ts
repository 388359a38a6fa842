import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { communityApi } from './communityApi.ts';

test.each([
  ['all of a feed', () => communityApi.getCommunityFeed({ keyword: ' ', status: ' all ' }), 'GET feed?pageNo=1&pageSize=20', ''],
  ['a post without version', () => communityApi.deleteCommunityPost('5', ''), 'DELETE post/5', ''],
  ['a version as text', () => communityApi.withdrawCommunityPost('5', '7'), 'POST my/posts/5/withdraw', '{"version":7}'],
])('%s', async (_name, send, line, body) => {
  const calls = serve(() => json({ code: 0 }));
  await send();
  const [call] = calls;
  const query = call?.query.toString().replace(/&?clientType=20$/, '');
  expect([`${call?.method} ${call?.path.split('/community/')[1]}${query && `?${query}`}`, call?.body]).toEqual([line, body]);
});
