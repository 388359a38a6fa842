import type { KeyboardEvent } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { LoginMethod } from './credentials.ts';

interface LoginMethodTabsProps {
  readonly method: LoginMethod;
  readonly disabled: boolean;
  readonly onChoose: (method: LoginMethod) => void;
}

const methods = [
  { key: 'password', text: '账户密码' },
  { key: 'sms', text: '短信验证码' },
  { key: 'wechat', text: '微信扫码' },
] as const;

export function LoginMethodTabs({ method, disabled, onChoose }: LoginMethodTabsProps) {
  const translate = useTranslate();
  const at = methods.findIndex(({ key }) => key === method);
  const placeByKey: Readonly<Record<string, number>> = { ArrowLeft: at - 1, ArrowRight: (at + 1) % methods.length, Home: 0, End: -1 };

  const chooseByKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    // With Alt or the Command key an arrow leads back to the last page.
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const chosen = methods.at(placeByKey[event.key] ?? at);
    if (!chosen || chosen.key === method) return;
    event.preventDefault();
    onChoose(chosen.key);
    const tab = event.currentTarget.parentElement?.children.item(methods.indexOf(chosen));
    if (tab instanceof HTMLElement) tab.focus();
  };

  return (
    <div className="tv-tabs" role="tablist" aria-label={translate('登录方式')}>
      {methods.map(({ key, text }) => (
        <button
          key={key}
          type="button"
          role="tab"
          aria-selected={key === method}
          aria-controls="login-panel"
          tabIndex={key === method ? 0 : -1}
          disabled={disabled}
          data-track="pages/LoginPage.chooseMethod"
          onClick={() => onChoose(key)}
          onKeyDown={chooseByKey}
        >
          {translate(text)}
        </button>
      ))}
    </div>
  );
}
