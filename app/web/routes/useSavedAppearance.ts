import { useEffect, useRef, useState } from 'react';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { userApi } from '#web/shared/account/userApi.ts';
import {
  type Appearance,
  appearanceChangedEvent,
  applyAppearance,
  readAppearance,
  storeAppearance,
} from '#web/shared/appearance/appearance.ts';
import { confirmWrite } from '#web/shared/commands/confirmWrite.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { navigateToSection, navSectionOf } from '#web/shared/navigation/sections.ts';
import { onAccountChange } from '#web/shared/session/accountWatch.ts';
import { currentUserId } from '#web/shared/session/sessionStore.ts';

/** What the signed-in user has saved, and the way to save another theme. */
export function useSavedAppearance() {
  const translate = useTranslate();
  const { status } = useAuth();
  const [appearance, setAppearance] = useState(readAppearance);
  const [saving, setSaving] = useState(false);
  const isApplying = useRef(false);

  useEffect(() => {
    const read = () => setAppearance(readAppearance());
    window.addEventListener(appearanceChangedEvent, read);
    // Not on each session event: a new record, though equal, takes the mode under preview back.
    const stopWatching = onAccountChange(read);
    return () => {
      window.removeEventListener(appearanceChangedEvent, read);
      stopWatching();
    };
  }, []);

  const apply = async (choice: Appearance) => {
    if (isApplying.current || status === 'checking') return;
    const userId = currentUserId();
    isApplying.current = true;
    setSaving(true);
    try {
      if (status === 'authenticated') await saveToAccount(choice);
      if (currentUserId() !== userId) return;
      storeAppearance(choice);
      setAppearance(choice);
      applyAppearance(choice);
      // Whoever has gone on to another page meanwhile is left there.
      if (navSectionOf(location.pathname) === 'themes') navigateToSection('profile');
      showToast(translate('主题已应用'), 'success');
    } catch (failure) {
      if (currentUserId() === userId) showToast(failureText(failure, translate('主题保存失败，请重试')), 'error');
    } finally {
      isApplying.current = false;
      setSaving(false);
    }
  };

  return { appearance, saving, apply };
}

const saveToAccount = ({ id, mode }: Appearance) =>
  confirmWrite({
    send: () => userApi.saveSettings({ paletteId: id, theme: mode }),
    readBack: userApi.getSettings,
    confirms: ({ paletteId, theme }) => paletteId === id && theme === mode,
    mismatchText: '主题保存未生效，请重试',
  });
