import type { ReactNode, RefObject } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';

export interface ModalFrameProps {
  readonly title: string;
  readonly description?: string;
  readonly onClose: () => void;
  /** Gets the focus. */
  readonly first?: RefObject<HTMLElement | null>;
  /** Something was typed here, so that a click beside the dialog must not end it. */
  readonly holdsText?: boolean;
  readonly children: ReactNode;
}

/** What the dialogs of the messages page look like. They can be left at any time, also while a request runs. */
export function ModalFrame({ title, description, onClose, first, holdsText = false, children }: ModalFrameProps) {
  const translate = useTranslate();
  return (
    <ModalDialog open label={title} initialFocus={first} cancelOnBackdrop={!holdsText} onCancel={onClose}>
      <DialogHead title={title} closeLabel={translate('关闭')} track={trackOf('ModalFrame.onClose')} onClose={onClose}>
        {description}
      </DialogHead>
      {children}
    </ModalDialog>
  );
}

export const trackOf = (point: string) => `features/messaging/dialogs/${point}`;
