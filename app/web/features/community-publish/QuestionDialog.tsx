import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { track } from './labels.ts';
import type { Question } from './questions.ts';

interface QuestionDialogProps {
  readonly question: Question;
  readonly onClose: () => void;
  readonly onAgree: () => void;
}

/** Asks before a step of the composer. */
export function QuestionDialog({ question: { title, text, action }, onClose, onAgree }: QuestionDialogProps) {
  const translate = useTranslate();
  return (
    <ModalDialog open label={translate(title)} cancelOnBackdrop onCancel={onClose}>
      <DialogHead title={translate(title)} closeLabel={translate(`关闭${title}`)} track={`${track}.onClose`} onClose={onClose}>
        {translate(text)}
      </DialogHead>
      <footer className="tv-dialog-foot">
        <CommandButton text="取消" track={`${track}.setConfirm.5`} onPress={onClose} />
        <CommandButton look="is-primary" text={action} track={`${track}.setConfirm.6`} onPress={onAgree} />
      </footer>
    </ModalDialog>
  );
}
