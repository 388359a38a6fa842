import { QrCode } from 'lucide-react';
import { type FormEvent, useRef } from 'react';
import { useKeptText } from '#web/shared/commands/useKeptText.ts';
import { failureText } from '#web/shared/format/failureText.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { TextField } from '#web/shared/ui/TextField.tsx';
import { readPictureCode } from './pictureCode.ts';
import type { DeviceWrites } from './useDeviceWrites.ts';

const track = 'pages/HealthDevicesPage';

interface DeviceBindingProps {
  readonly writes: DeviceWrites;
  /** There is no device yet, so that this is what comes next. */
  readonly isFirst: boolean;
}

/** Binds a watch by its number, or by the QR code on its box. */
export function DeviceBinding({ writes: { isBusy, isLocked, bind, showProblem }, isFirst }: DeviceBindingProps) {
  const translate = useTranslate();
  const [typed = '', type, forget] = useKeptText('health-device-code');
  const chooser = useRef<HTMLInputElement>(null);

  const bindTyped = (code: string) =>
    bind(code, () => {
      type('');
      forget();
    });
  async function bindPictured(file: File) {
    try {
      const code = await readPictureCode(file);
      type(code);
      await bindTyped(code);
    } catch (failure) {
      showProblem(failureText(failure, ''));
    }
  }
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void bindTyped(typed);
  };

  return (
    <Panel title="绑定或更换设备" text="一次绑定一台设备；绑定不等于数据授权。" onSubmit={submit}>
      <TextField
        title="设备编号"
        placeholder="如 H21-AABBCCDDEEFF"
        autoComplete="off"
        spellCheck={false}
        value={typed}
        disabled={isBusy}
        track={`${track}.input`}
        onChange={type}
      />
      <div className="tv-formfoot">
        <p className="tv-hint">{translate('填写设备编号，或选择一张设备二维码图片。')}</p>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          hidden
          aria-label={translate('设备二维码图片')}
          data-track={`${track}.input.2`}
          onChange={({ target }) => {
            const [file] = target.files ?? [];
            // The same picture can be chosen again.
            target.value = '';
            if (file) void bindPictured(file);
          }}
        />
        <button
          className="tv-button"
          type="button"
          disabled={isLocked}
          data-track={`${track}.button.2`}
          onClick={() => chooser.current?.click()}
        >
          <QrCode className="tv-icon" aria-hidden />
          {translate('扫码图片绑定')}
        </button>
        <CommandButton
          look={isFirst ? 'is-primary' : ''}
          text="手动绑定"
          disabled={isLocked || typed.trim() === ''}
          track={`${track}.bind`}
        />
      </div>
    </Panel>
  );
}
