import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface InviteeFieldProps {
  readonly value: string;
  /** Read aloud in the place of the label, where a page has two such fields. */
  readonly name?: string;
  readonly isOptional?: boolean;
  /** Why the list can't stay as it is. */
  readonly missing?: string;
  readonly disabled: boolean;
  readonly track: string;
  readonly onChange: (value: string) => void;
}

/** Who is invited, by their ids. Friends are ticked beside it. */
export function InviteeField({ value, name, isOptional = false, missing = '', disabled, track, onChange }: InviteeFieldProps) {
  const translate = useTranslate();
  const label = isOptional ? '邀请用户编号（选填）' : '邀请用户编号';
  const rule = isOptional ? '最多50人。成员接受邀请后加入。' : '最多50人，至少邀请1人。';
  return (
    <>
      <label className="tv-field">
        <span className="tv-label">{translate(label)}</span>
        <input
          className="tv-input"
          value={value}
          autoComplete="off"
          disabled={disabled}
          aria-label={name && translate(name)}
          data-track={track}
          onChange={({ target }) => onChange(target.value)}
        />
        <span className="tv-hint">{translate(`下方勾选的好友会自动加入此名单，也可直接补充用户编号；以逗号分隔，${rule}`)}</span>
      </label>
      <Notice tone="error" text={translate(missing)} />
    </>
  );
}
