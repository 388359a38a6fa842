import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { chooseTabByKey } from '#web/shared/ui/chooseTabByKey.ts';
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
          onKeyDown={(event) => chooseTabByKey(event, methods, (chosen) => onChoose(chosen.key))}
        >
          {translate(text)}
        </button>
      ))}
    </div>
  );
}
