import { beforeEach, expect, test, vi } from 'vitest';
import { saveSignInSession } from '#web/shared/session/sessionStore.ts';
import { json, serve } from '#web/testService.ts';
import { createProfileDesk } from './profileDesk.ts';

const signIn = (userId: string) => saveSignInSession({ accessToken: `a-${userId}`, refreshToken: `r-${userId}`, userId });
beforeEach(() => signIn('7'));

type Profile = Record<string, unknown>;

/** The desk on a service that stores what it is sent as `store` says, and takes pictures under `url`. */
async function open({ store = (sent: Profile) => sent, upload = () => '/profile/new.png' } = {}) {
  let held: Profile = { userId: 7, nickname: '林沐', bio: '协作', gender: 2, timezone: 'Asia/Tokyo', avatarUrl: '/profile/old.png' };
  let isDown = false;
  const calls = serve(({ method, path, body }) => {
    if (isDown) return json({ code: 500, msg: '服务繁忙' });
    if (method === 'GET') return json({ code: 0, data: held });
    if (path.endsWith('/file/upload')) return json({ code: 0, data: { url: upload() } });
    held = { ...held, ...store(JSON.parse(body)) };
    return json({ code: 0 });
  });
  const onSaved = vi.fn(async () => {
    throw new Error('The shell hears of it later');
  });
  const desk = createProfileDesk(onSaved);
  await desk.read();
  const sent = () => calls.filter(({ method }) => method === 'PUT').map(({ body }) => JSON.parse(body));
  return {
    desk,
    sent,
    onSaved,
    held: () => held,
    breakDown: () => (isDown = true),
    change: (fields: Profile) => (held = { ...held, ...fields }),
  };
}

test('the profile is saved without the time zone, and counts once it is read back', async () => {
  const { desk, sent, onSaved } = await open();
  desk.edit({ nickname: ' 林木 ', bio: ' 产品设计 ' });
  await desk.save();
  expect(sent()).toEqual([{ nickname: '林木', bio: '产品设计', gender: 2, regionCode: '' }]);
  expect(desk.getState()).toMatchObject({ notice: '资料已保存', error: '', edited: { nickname: '林木' } });
  expect(onSaved).toHaveBeenCalledOnce();
});

test.each([
  ['no name', { nickname: ' ' }],
  ['a long name', { nickname: '林'.repeat(25) }],
  ['a long text', { bio: '协'.repeat(121) }],
])('%s is refused before anything is sent', async (_name, change) => {
  const { desk, sent } = await open();
  desk.edit(change);
  await desk.save();
  expect([desk.getState().error, sent()]).toEqual(['昵称需1–24字，简介最多120字', []]);
});

test('what was typed outlives a failed save, and the reading after it', async () => {
  const { desk, change, onSaved } = await open({ store: ({ nickname }) => ({ nickname: String(nickname).slice(0, 2) }) });
  desk.edit({ nickname: '林沐的工作室' });
  await desk.save();
  expect(desk.getState()).toMatchObject({ notice: '', error: '保存回读不一致，请重试', edited: { nickname: '林沐的工作室' } });
  expect(onSaved).not.toHaveBeenCalled();
  change({ bio: '在另一个窗口写的' });
  await desk.read();
  expect(desk.getState().edited).toMatchObject({ nickname: '林沐的工作室', bio: '在另一个窗口写的' });
});

test('saving one thing does not undo what another window has saved meanwhile', async () => {
  const { desk, change, held } = await open();
  desk.edit({ nickname: '林木' });
  change({ bio: '在另一个窗口写的' });
  await desk.save();
  expect(held()).toMatchObject({ nickname: '林木', bio: '在另一个窗口写的' });
  expect(desk.getState()).toMatchObject({ notice: '资料已保存', edited: { bio: '在另一个窗口写的' } });
});

test('what was typed waits for its writer until it is saved, though the page was left', async () => {
  const left = await open();
  left.desk.edit({ bio: '写到一半' });
  left.desk.stop();
  signIn('8');
  expect((await open()).desk.getState().edited?.bio).toBe('协作');
  signIn('7');
  const { desk } = await open();
  expect(desk.getState()).toMatchObject({ saved: { bio: '协作' }, edited: { bio: '写到一半' } });
  await desk.save();
  expect((await open()).desk.getState().edited?.bio).toBe('协作');
});

const picture = (size: number, type = 'image/png') => new File([new Uint8Array(size)], '头像', { type });
const most = 10 * 1024 * 1024;

test.each([
  [picture(most), { avatarUrl: '/profile/new.png', notice: '头像已更新', error: '' }],
  [picture(most + 1), { avatarUrl: '/profile/old.png', notice: '', error: '请选择10MB以内的图片' }],
  [picture(9, 'text/plain'), { avatarUrl: '/profile/old.png', error: '请选择10MB以内的图片' }],
])('a picture is taken by its type and size: %#', async (file, state) => {
  const { desk } = await open();
  desk.edit({ bio: '还没保存' });
  await desk.changeAvatar(file);
  expect(desk.getState()).toMatchObject({ ...state, edited: { bio: '还没保存' } });
});

test('a picture that is still on its way reaches no other account', async () => {
  const { desk, sent } = await open({
    upload: () => {
      signIn('8');
      return '/profile/new.png';
    },
  });
  await desk.changeAvatar(picture(9));
  expect([sent(), desk.getState().avatarUrl]).toEqual([[], '/profile/old.png']);
});
