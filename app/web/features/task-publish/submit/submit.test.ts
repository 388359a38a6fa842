import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createBlankTaskPublishDraft } from '#web/features/task-publish/taskDraft.ts';
import { publishSession } from '#web/features/task-publish/testPublish.ts';
import { accountFormMissing } from './accountForm.ts';
import { missingInviteesText, normaliseInvitees, parseInvitees, toggleInvitee } from './inviteList.ts';
import { useReviewPoll } from './useReviewPoll.ts';

test('a list of invitees takes what people type, and nothing but ids', () => {
  expect(parseInvitees(' 8，9, 8\n10')).toEqual(['8', '9', '10']);
  expect([toggleInvitee('8,9', '8', false), toggleInvitee('8,9', '8', true)]).toEqual(['9', '9,8']);
  expect(normaliseInvitees('8 9')).toBe('8,9');
  const many = Array.from({ length: 51 }, (_, at) => at + 1).join(',');
  for (const wrong of ['0', '林沐', '12345678901234567890', many]) expect(() => normaliseInvitees(wrong)).toThrow('最多50个');
});

test('only a market task for invited members needs some', () => {
  const draft = { ...createBlankTaskPublishDraft(), publishVisibility: 'private' as const };
  const drafts = [
    draft,
    { ...draft, inviteUserIds: ' , ' },
    { ...draft, inviteUserIds: '8' },
    { ...draft, taskMode: 'private_project' as const },
  ];
  expect(drafts.map((each) => missingInviteesText(each) !== '')).toEqual([true, true, false, false]);
});

test.each([
  [{}, ['任务名称', '任务需求', '正数预算', '截止日期或有效工期']],
  [{ title: '翻译', goal: '目标', budget: 100, deadline: '2027-01-31' }, []],
  [{ title: '翻译', goal: '目标', budget: 0, durationValue: 14, durationUnit: 'day' }, ['正数预算']],
  [{ title: '翻译', goal: '目标', budget: 100, durationValue: 14 }, ['截止日期或有效工期']],
])('an account form of %o', (createForm, missing) => {
  expect(accountFormMissing(publishSession({ createForm }))).toEqual(missing);
});

test('a task is read again when the user comes back, and by itself only while it is under review', async () => {
  vi.useFakeTimers();
  const reread = vi.fn();
  const { rerender, unmount } = renderHook(({ state }) => useReviewPoll(state, reread), { initialProps: { state: '' } });
  const readsIn = async (state: string) => {
    rerender({ state });
    reread.mockClear();
    await vi.advanceTimersByTimeAsync(15_000);
    const byItself = reread.mock.calls.length;
    window.dispatchEvent(new Event('focus'));
    await vi.advanceTimersByTimeAsync(100);
    return [byItself, reread.mock.calls.length - byItself];
  };
  expect([await readsIn(''), await readsIn('human_editing'), await readsIn('pending_publish_review')]).toEqual([
    [0, 0],
    [0, 1],
    [1, 1],
  ]);
  unmount();
  reread.mockClear();
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(100);
  expect(reread).not.toHaveBeenCalled();
  vi.useRealTimers();
});
