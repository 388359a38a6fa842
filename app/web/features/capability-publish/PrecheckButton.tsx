import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import type { CapabilityController } from './capabilityController.ts';

interface PrecheckButtonProps {
  readonly controller: CapabilityController;
  readonly label: string;
}

/** Has the service judge the draft as it is stored. */
export function PrecheckButton({ controller, label }: PrecheckButtonProps) {
  const translate = useTranslate();
  const { session, busy, phase, prechecking } = useController(controller);
  if (!session) return null;
  const isUnsaved = controller.isEdited();
  return (
    <div className="tv-buttons">
      <CommandButton
        look="is-small"
        text={prechecking ? '预检中…' : label}
        disabled={busy !== '' || phase !== 'ready' || prechecking || isUnsaved}
        track="features/capability-publish/CapabilityPublishWorkspace.runCapabilityPrecheck"
        onPress={controller.precheck}
      />
      {isUnsaved && <span className="tv-hint">{translate('保存修改后可以预检。')}</span>}
    </div>
  );
}
