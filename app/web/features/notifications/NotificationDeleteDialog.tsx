import { Trash2 } from 'lucide-react';
import { useRef } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';

export const NOTIFICATION_DELETE_CONFIRM = {
  title: '删除这条通知？',
  content: '删除后该通知会从通知列表移除，当前操作不可恢复。',
  confirmText: '删除通知',
  cancelText: '取消',
};

interface NotificationDeleteDialogProps {
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

export function NotificationDeleteDialog({ onCancel, onConfirm }: NotificationDeleteDialogProps) {
  const translate = useTranslate();
  const cancel = useRef<HTMLButtonElement>(null);
  const { title, content, confirmText, cancelText } = NOTIFICATION_DELETE_CONFIRM;
  return (
    <ModalDialog open label={translate(title)} onCancel={onCancel} initialFocus={cancel} className="is-danger">
      <DialogHead title={translate(title)} closeLabel={translate('关闭弹窗')} track="pages/NotificationsPage.onCancel" onClose={onCancel} />
      <div className="tv-dialog-body">
        <p>{translate(content)}</p>
      </div>
      <footer className="tv-dialog-foot">
        <button ref={cancel} className="tv-button" type="button" data-track="pages/NotificationsPage.onCancel.2" onClick={onCancel}>
          {translate(cancelText)}
        </button>
        <button className="tv-button is-danger is-primary" type="button" data-track="pages/NotificationsPage.onConfirm" onClick={onConfirm}>
          <Trash2 className="tv-icon" aria-hidden />
          {translate(confirmText)}
        </button>
      </footer>
    </ModalDialog>
  );
}
