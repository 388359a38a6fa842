import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { CapabilityController } from './capabilityController.ts';

const track = 'features/capability-publish/CapabilityPublishWorkspace';

/** What became of the last step, with the way on where nobody can write before something is settled. */
export function WorkspaceNotices({ controller }: { readonly controller: CapabilityController }) {
  const translate = useTranslate();
  const { notice, error, phase, busy } = useController(controller);
  return (
    <>
      <Notice tone="info" text={translate(notice)} />
      <Notice tone="error" text={translate(error)}>
        {phase !== 'ready' && (
          <div className="tv-buttons">
            {phase === 'conflict' && (
              <CommandButton
                look="is-small"
                text="保留我的修改"
                disabled={busy !== ''}
                track={`${track}.keepEdits`}
                onPress={() => controller.choose('mine')}
              />
            )}
            <CommandButton
              look="is-small"
              text="重新读取发布进度"
              disabled={busy !== ''}
              track={`${track}.refreshPublishProgress.2`}
              onPress={controller.refreshProgress}
            />
          </div>
        )}
      </Notice>
    </>
  );
}
