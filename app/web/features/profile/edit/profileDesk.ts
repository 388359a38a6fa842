import { userApi } from '#web/shared/account/userApi.ts';
import { asRecord, pickNumber, pickText, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { storedRecord } from '#web/shared/commands/storedRecord.ts';
import { mergeEdits } from '#web/shared/publish/mergeEdits.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What others see of the user. The time zone is left out: it belongs to the settings. */
export interface PublicProfile {
  readonly nickname: string;
  readonly bio: string;
  /** 0 not told, 1 male, 2 female. */
  readonly gender: number;
  readonly regionCode: string;
}

export interface ProfileState {
  /** As the service holds it, and as the user wants it. Absent until it has been read. */
  readonly saved?: PublicProfile;
  readonly edited?: PublicProfile;
  readonly avatarUrl: string;
  readonly busy: 'read' | 'save' | 'avatar' | '';
  readonly error: string;
  readonly notice: string;
}

export const profileLimits = { nickname: 24, bio: 120, regionCode: 100 };
const largestPicture = 10 * 1024 * 1024;
const avatarMissed = '头像保存回读失败';

/** Changes the user's profile. What counts is what is read afterwards. `onSaved`: others show it too. */
export function createProfileDesk(onSaved: () => Promise<unknown>) {
  const actor = currentUserId();
  const { getState, subscribe, update, run, stop } = createControllerFrame<ProfileState>({
    initial: { avatarUrl: '', busy: '', error: '', notice: '' },
    isCurrent: () => currentUserId() === actor,
  });
  const set = (change: Partial<ProfileState>) => update((state) => ({ ...state, ...change }));
  const kept = keptEdits(actor);

  const operate = (busy: ProfileState['busy'], perform: (alive: () => boolean) => Promise<Partial<ProfileState>>) =>
    run(async (_signal, alive) => {
      set({ busy, error: '', notice: '' });
      try {
        const change = await perform(alive);
        if (!alive()) return;
        set(change);
        // It is saved, whether or not the others hear of it now.
        if (change.notice) void onSaved().catch(() => undefined);
      } catch (failure) {
        if (alive()) set({ error: failureText(failure, '操作失败，请重试') });
      } finally {
        if (alive()) set({ busy: '' });
      }
    });

  return {
    getState,
    subscribe,
    stop,
    /** What the user has typed stays over what is read. */
    read: () =>
      operate('read', async () => {
        const row = await userApi.getProfile();
        const { saved, edited } = getState().edited ? getState() : (kept.read() ?? {});
        const seen = toPublicProfile(row);
        return { saved: seen, edited: saved && edited ? mergeEdits(saved, edited, seen) : seen, avatarUrl: pickText(row, 'avatarUrl') };
      }),
    edit(change: Partial<PublicProfile>) {
      const { saved, edited: before } = getState();
      if (!saved || !before) return;
      const edited = { ...before, ...change };
      set({ edited, notice: '' });
      kept.write({ saved, edited });
    },
    save: () =>
      operate('save', async (alive) => {
        const { saved: before, edited } = getState();
        if (!before || !edited) return {};
        const typed = { ...edited, nickname: edited.nickname.trim(), bio: edited.bio.trim() };
        if (!typed.nickname || typed.nickname.length > profileLimits.nickname || typed.bio.length > profileLimits.bio)
          throw new Error('昵称需1–24字，简介最多120字');
        // All is sent, but what another window has saved meanwhile must not be undone.
        const sent = mergeEdits(before, typed, toPublicProfile(await userApi.getProfile()));
        if (!alive()) return {};
        const saved = await confirmWrite({
          send: () => userApi.updateProfile({ ...sent }),
          readBack: () => userApi.getProfile().then(toPublicProfile),
          confirms: ({ nickname, bio }) => nickname === sent.nickname && bio === sent.bio,
          mismatchText: '保存回读不一致，请重试',
        });
        kept.remove();
        return { saved, edited: saved, notice: '资料已保存' };
      }),
    changeAvatar: (file: File) =>
      operate('avatar', async (alive) => {
        if (!file.type.startsWith('image/') || file.size > largestPicture) throw new Error('请选择10MB以内的图片');
        const avatarUrl = pickText(await userApi.uploadAvatar(file), 'url');
        // Another account must not get this picture.
        if (!alive()) return {};
        if (!avatarUrl) throw new Error(avatarMissed);
        await confirmWrite({
          send: () => userApi.updateProfile({ avatarUrl }),
          readBack: userApi.getProfile,
          confirms: (row) => pickText(row, 'avatarUrl') === avatarUrl,
          mismatchText: avatarMissed,
        });
        return { avatarUrl, notice: '头像已更新' };
      }),
  };
}

/** What was typed waits in this window for its writer, though the page was left or reloaded, with what stood there before. */
const keptEdits = (actor: string | null) =>
  storedRecord('session', `telvaro-profile-v1:${actor}`, (value) => {
    const [saved, edited] = [asRecord(recordOrEmpty(value).saved), asRecord(recordOrEmpty(value).edited)];
    return saved && edited && { saved: toPublicProfile(saved), edited: toPublicProfile(edited) };
  });

const toPublicProfile = (row: Row): PublicProfile => ({
  nickname: pickText(row, 'nickname'),
  bio: pickText(row, 'bio'),
  gender: pickNumber(row, 'gender') ?? 0,
  regionCode: pickText(row, 'regionCode'),
});
