/*
 * Shows a task publisher's avatar, name and bio in a modal dialog, with a way back to the task
 * and, for other people, a way to start talking. It changes nothing itself: each button calls a
 * callback, and the parent decides what opens or closes next.
 */
import { useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { PublisherAvatar, type TaskPublisher } from './TaskMarketCard.tsx';

interface PublisherDialogProps {
  readonly publisher: TaskPublisher;
  readonly onCommunicate: () => void;
  /**
   * Leads back to the task's details and is separate from onClose, which cancelling the dialog and
   * the button in its head both call.
   */
  readonly onTask: () => void;
  readonly onClose: () => void;
}

export function PublisherDialog({ publisher, onCommunicate, onTask, onClose }: PublisherDialogProps) {
  const translate = useTranslate();
  // Shared by the dialog, which focuses it first, and the head, which attaches it to its close
  // button.
  const close = useRef<HTMLButtonElement>(null);
  // Compares the signed-in user with the publisher's key; on a match the button for talking is
  // left out.
  const isOwn = useCurrentUserId() === publisher.key;
  const title = translate('用户资料');
  return (
    <ModalDialog open label={title} initialFocus={close} track="MarketPages.onClose" cancelOnBackdrop onCancel={onClose}>
      <DialogHead
        title={title}
        closeLabel={translate('关闭用户资料')}
        track="MarketPages.onClose.2"
        closeButton={close}
        onClose={onClose}
      />
      <div className="tv-dialog-body">
        <div className="tv-row">
          <PublisherAvatar publisher={publisher} className="is-huge" />
          <div className="tv-row-main">
            <h3>{publisher.name}</h3>
            <p>{publisher.bio}</p>
          </div>
        </div>
      </div>
      <footer className="tv-dialog-foot">
        <CommandButton text="返回任务详情" track="MarketPages.openTask" onPress={onTask} />
        {!isOwn && <CommandButton look="is-primary" text="沟通" track="MarketPages.onCommunicate.2" onPress={onCommunicate} />}
      </footer>
    </ModalDialog>
  );
}
