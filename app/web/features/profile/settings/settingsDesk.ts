import { userApi } from '#web/shared/account/userApi.ts';
import { createControllerFrame } from '#web/shared/commands/controllerFrame.ts';
import { failureText } from '#web/shared/commands/failure.ts';
import { mergeEdits } from '#web/shared/publish/mergeEdits.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { type AccountSettings, changesOf, settingsBody, toAccountSettings } from './accountSettings.ts';

export interface SettingsState {
  /** As the service holds them, and as the user wants them. Absent until they have been read. */
  readonly saved?: AccountSettings;
  readonly edited?: AccountSettings;
  readonly busy: 'read' | 'save' | '';
  readonly error: string;
  readonly notice: string;
}

/** Saves the account's settings all at once. What counts is what is read afterwards. */
export function createSettingsDesk(onTimezoneChange: () => Promise<unknown>) {
  const actor = currentUserId();
  const { getState, subscribe, update, run, stop } = createControllerFrame<SettingsState>({
    initial: { busy: '', error: '', notice: '' },
    isCurrent: () => currentUserId() === actor,
  });
  const set = (change: Partial<SettingsState>) => update((state) => ({ ...state, ...change }));

  const operate = (busy: 'read' | 'save', fallback: string, perform: (alive: () => boolean) => Promise<Partial<SettingsState>>) =>
    run(async (_signal, alive) => {
      set({ busy, error: '', notice: '' });
      try {
        const change = await perform(alive);
        if (alive()) set(change);
      } catch (failure) {
        if (alive()) set({ error: failureText(failure, fallback) });
      } finally {
        if (alive()) set({ busy: '' });
      }
    });

  const read = async () => {
    const saved = toAccountSettings(await userApi.getSettings());
    return { saved, edited: saved };
  };

  return {
    getState,
    subscribe,
    stop,
    read: () => operate('read', '设置读取失败', read),
    edit: (change: Partial<AccountSettings>) =>
      update((state) => (state.edited ? { ...state, edited: { ...state.edited, ...change }, notice: '' } : state)),
    discard: () => update((state) => ({ ...state, edited: state.saved })),
    save: () =>
      operate('save', '设置保存失败', async (alive) => {
        const { saved, edited } = getState();
        if (!saved || !edited || changesOf(edited, saved).length === 0) return {};
        // All is sent, but what another window or device has changed meanwhile must not be undone.
        const { saved: held } = await read();
        if (!alive()) return {};
        const wanted = mergeEdits(saved, edited, held);
        await userApi.saveSettings(settingsBody(wanted, held));
        const seen = await read().catch((failure: unknown) => {
          throw new Error(`设置已提交，但没能读回确认：${failureText(failure, '设置读取失败')}`);
        });
        if (alive() && seen.saved.timezone !== saved.timezone) void onTimezoneChange().catch(() => undefined);
        const missed = changesOf(seen.saved, wanted);
        if (missed.length === 0) return { ...seen, notice: '设置已保存' };
        return { ...seen, error: missed.includes('phoneDiscoverable') ? phoneMissed : othersMissed };
      }),
  };
}

const phoneMissed = '「允许通过手机号找到我」未能保存，服务端回读仍是原设置，请稍后重试。';
const othersMissed = '部分设置未能保存，页面已恢复为服务端的当前设置，请稍后重试。';
