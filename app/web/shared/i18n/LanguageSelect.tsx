import { Languages } from 'lucide-react';
import { startTransition, useOptimistic } from 'react';
import { setDisplayLanguage, useDisplayLanguage, useTranslate } from './displayLanguage.ts';
import type { DisplayLanguage } from './storedLanguage.ts';

/** In a form it stands as a field under its label, in the top bar beside an icon. */
export function LanguageSelect({ isField = false }: { readonly isField?: boolean }) {
  const translate = useTranslate();
  const [shown, show] = useOptimistic(useDisplayLanguage());

  const choose = (language: DisplayLanguage) =>
    startTransition(async () => {
      show(language);
      await setDisplayLanguage(language);
    });

  return (
    <label className={isField ? 'tv-field' : 'tv-language'}>
      {!isField && <Languages className="tv-icon" />}
      <span className={isField ? 'tv-label' : 'tv-hidden-text'}>{translate('显示语言')}</span>
      <select
        className={`tv-select ${isField ? 'tv-input' : 'is-quiet'}`}
        data-track="shared/i18n/LanguageSelect.select"
        value={shown}
        onChange={(event) => choose(event.target.value === 'en' ? 'en' : 'zh-CN')}
      >
        <option value="zh-CN" lang="zh-CN">
          中文
        </option>
        <option value="en" lang="en">
          English
        </option>
      </select>
    </label>
  );
}
