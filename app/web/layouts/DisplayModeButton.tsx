import { Moon, Sun } from 'lucide-react';
import { useState, useSyncExternalStore } from 'react';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { saveDisplayMode } from '#web/shared/appearance/saveDisplayMode.ts';
import { showToast } from '#web/shared/feedback/toasts.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './DisplayModeButton.css';

export function DisplayModeButton() {
  const { status } = useAuth();
  const translate = useTranslate();
  const dark = useSyncExternalStore(watchPageMode, isPageDark);
  const [saving, setSaving] = useState(false);

  const toggle = async () => {
    if (saving || status === 'checking') return;
    setSaving(true);
    try {
      await saveDisplayMode(dark ? 'light' : 'dark', status === 'authenticated');
    } catch (failure) {
      showToast(failureText(failure, translate('显示模式切换失败，请重试')), 'error');
    } finally {
      setSaving(false);
    }
  };

  const name = translate(dark ? '切换到亮色' : '切换到暗色');
  const Icon = dark ? Sun : Moon;
  return (
    // Not `disabled`, which would take the keyboard focus away at each press.
    <button
      className="tv-button is-quiet is-icon display-mode"
      type="button"
      aria-label={name}
      title={saving ? translate('正在保存显示模式…') : name}
      aria-pressed={dark}
      aria-disabled={saving || status === 'checking'}
      data-track="DisplayModeButton.toggle"
      onClick={toggle}
    >
      <Icon className="tv-icon" aria-hidden />
    </button>
  );
}

const isPageDark = () => document.documentElement.dataset.mode === 'dark';

/** The mode may also be changed by the themes page, the command palette or another account's appearance. */
function watchPageMode(redraw: () => void) {
  const observer = new MutationObserver(redraw);
  observer.observe(document.documentElement, { attributeFilter: ['data-mode'] });
  return () => observer.disconnect();
}
