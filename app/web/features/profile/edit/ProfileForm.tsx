import { useEffect, useRef, useState } from 'react';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FormField } from '#web/shared/ui/FormField.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { UserAvatar } from '#web/shared/ui/UserAvatar.tsx';
import { createProfileDesk, type ProfileState, type PublicProfile, profileLimits } from './profileDesk.ts';

const track = 'pages/ProfileSubpages';

/** What others see of the user. */
export function ProfileForm({ onSaved }: { readonly onSaved: () => Promise<unknown> }) {
  const translate = useTranslate();
  const [desk] = useState(() => createProfileDesk(onSaved));
  const state = useController(desk);
  const { edited, busy, error, notice } = state;
  useEffect(() => {
    void desk.read();
    return desk.stop;
  }, [desk]);
  useOnceOnline(error !== '' && !edited, () => void desk.read());

  return (
    <>
      <Notice tone="error" text={translate(error)}>
        <button className="tv-button is-small" type="button" disabled={busy !== ''} data-track={`${track}.load`} onClick={desk.read}>
          {translate('重新读取')}
        </button>
      </Notice>
      <Notice tone="success" text={translate(notice)} />
      {!edited && busy === 'read' && <LoadingSkeleton variant="detail" count={1} text="正在读取资料…" />}
      {edited && (
        <form
          className="tv-panels"
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            void desk.save();
          }}
        >
          <div className="tv-panel">
            <AvatarField state={state} name={edited.nickname} onPick={desk.changeAvatar} />
            <ProfileFields profile={edited} isLocked={busy !== ''} onChange={desk.edit} />
            <div className="tv-buttons is-end">
              <button
                className="tv-button is-primary"
                type="submit"
                disabled={busy !== ''}
                aria-busy={busy === 'save'}
                data-track={`${track}.save`}
              >
                {busy === 'save' && <span className="tv-spinner" aria-hidden />}
                {translate(busy === 'save' ? '正在保存…' : '保存资料')}
              </button>
            </div>
          </div>
        </form>
      )}
    </>
  );
}

interface AvatarFieldProps {
  readonly state: ProfileState;
  readonly name: string;
  readonly onPick: (file: File) => unknown;
}

function AvatarField({ state: { avatarUrl, busy }, name, onPick }: AvatarFieldProps) {
  const translate = useTranslate();
  const input = useRef<HTMLInputElement>(null);
  return (
    <div className="tv-buttons">
      <span role="img" aria-label={translate('当前头像')}>
        <UserAvatar src={avatarUrl} name={name} className="is-huge" />
      </span>
      <input
        ref={input}
        type="file"
        accept="image/*"
        hidden
        aria-label={translate('更换头像')}
        data-track={`${track}.avatar`}
        onChange={({ target }) => {
          const [file] = target.files ?? [];
          target.value = '';
          if (file) onPick(file);
        }}
      />
      <button
        className="tv-button"
        type="button"
        disabled={busy !== ''}
        aria-busy={busy === 'avatar'}
        onClick={() => input.current?.click()}
      >
        {busy === 'avatar' && <span className="tv-spinner" aria-hidden />}
        {translate('更换头像')}
      </button>
    </div>
  );
}

interface ProfileFieldsProps {
  readonly profile: PublicProfile;
  readonly isLocked: boolean;
  readonly onChange: (change: Partial<PublicProfile>) => void;
}

const genders = ['未设置', '男', '女'];

function ProfileFields({ profile, isLocked, onChange }: ProfileFieldsProps) {
  const translate = useTranslate();
  const { nickname, gender, regionCode, bio } = profile;
  return (
    <fieldset className="tv-formgrid" disabled={isLocked}>
      <div>
        <TextField
          title="昵称"
          required
          maxLength={profileLimits.nickname}
          autoComplete="nickname"
          value={nickname}
          track={`${track}.nickname`}
          onChange={(typed) => onChange({ nickname: typed })}
        />
        <FormField title="个人简介" count={`${bio.length}/${profileLimits.bio}`}>
          <textarea
            className="tv-input"
            rows={4}
            maxLength={profileLimits.bio}
            value={bio}
            data-track={`${track}.bio`}
            onChange={({ target }) => onChange({ bio: target.value })}
          />
        </FormField>
      </div>
      <div>
        <FormField title="性别" isGroup>
          <div className="tv-choice" role="radiogroup" aria-label={translate('性别')}>
            {genders.map((text, code) => (
              <label key={text}>
                <input
                  type="radio"
                  name="gender"
                  checked={gender === code}
                  data-track={`${track}.gender`}
                  onChange={() => onChange({ gender: code })}
                />
                {translate(text)}
              </label>
            ))}
          </div>
        </FormField>
        <TextField
          title="所在地区"
          maxLength={profileLimits.regionCode}
          value={regionCode}
          track={`${track}.region`}
          onChange={(typed) => onChange({ regionCode: typed })}
        />
      </div>
    </fieldset>
  );
}
