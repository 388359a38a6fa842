/*
 * Switches between light and dark. With an account, the new mode is stored and painted here only
 * after the account has confirmed it; without one, at once.
 */
import { userApi } from '#web/shared/account/userApi.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';
import { appearanceRevision, applyAppearance, beginAppearanceChoice, readAppearance, storeAppearance } from './appearance.ts';

/** Changes nothing when the account or the appearance has changed meanwhile. */
export async function saveDisplayMode(mode: 'light' | 'dark', toAccount: boolean): Promise<void> {
  const userId = currentUserId();
  const revision = beginAppearanceChoice();
  // The imported revision is a live binding, so each call sees choices made since the start.
  const isCurrent = () => currentUserId() === userId && appearanceRevision === revision;
  if (toAccount) {
    try {
      await confirmWrite({
        send: () => userApi.saveSettings({ theme: mode }),
        readBack: userApi.getSettings,
        confirms: ({ theme }) => theme === mode,
        mismatchText: '显示模式未保存，请重试',
      });
    } catch (failure) {
      if (isCurrent()) throw failure;
    }
  }
  if (!isCurrent()) return;
  // Read only now, so that just the mode changes: 03 in light becomes 03 in dark.
  const appearance = { ...readAppearance(), mode };
  storeAppearance(appearance);
  applyAppearance(appearance);
}
