import { type ReactNode, useId } from 'react';
import { type DetailAction, isOffered } from '#web/features/capability-appointment/detail/appointmentController.ts';
import {
  type DetailPartProps,
  type DetailView,
  MovedNotice,
  type TextInput,
  track,
  trackOf,
} from '#web/features/capability-appointment/detail/detailParts.tsx';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CheckField } from '#web/shared/ui/CheckField.tsx';
import { DialogHead } from '#web/shared/ui/dialogs/DialogHead.tsx';
import { ModalDialog } from '#web/shared/ui/dialogs/ModalDialog.tsx';
import { Facts } from '#web/shared/ui/Facts.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { SelectField } from '#web/shared/ui/SelectField.tsx';

/** What a dialog says, and what it asks for. */
interface DialogContent {
  readonly eyebrow: string;
  readonly title: string;
  readonly description: string;
  /** What it does cannot be undone. */
  readonly danger?: boolean;
  /** Say how to leave, and what is done. */
  readonly buttons: readonly [leave: string, act: string];
  readonly children: ReactNode;
}

/** By the action that is decided on. */
export type DialogTable = Partial<Record<DetailAction, (view: DetailView) => DialogContent>>;

interface AppointmentDialogProps extends DetailPartProps, DialogContent {
  readonly action: DetailAction;
  readonly onClose: () => void;
}

/** Where an action is decided on. It stays open, with all that was typed, until the action is done or the user leaves. */
export function AppointmentDialog(props: AppointmentDialogProps) {
  const { view, action, onClose, eyebrow, title, description, danger = false, buttons, children } = props;
  const translate = useTranslate();
  const { controller, busy } = view;
  const { error, moved } = useController(controller);
  const [descriptionId, missingId] = [useId(), useId()];
  const missing = controller.missing(action);
  const isRunning = busy === action;
  // The other side may have settled the matter meanwhile. Then there is nothing to look through and go on with.
  const isOver = !isRunning && !isOffered(view.appointment, action);
  return (
    <ModalDialog
      open
      label={translate(title)}
      describedBy={descriptionId}
      className={danger ? 'is-danger' : ''}
      busy={isRunning}
      cancelOnBackdrop
      onCancel={onClose}
    >
      <form
        onSubmit={async (event) => {
          event.preventDefault();
          if (await controller.perform(action)) onClose();
        }}
      >
        <DialogHead
          eyebrow={translate(eyebrow)}
          title={translate(title)}
          closeLabel={translate('关闭对话框')}
          track="features/capability-appointment/CapabilityAppointmentUi.onClose"
          disabled={isRunning}
          onClose={onClose}
        >
          <span id={descriptionId}>{translate(description)}</span>
        </DialogHead>
        <div className="tv-dialog-body">
          {children}
          {isOver && <Notice tone="warning" text={missing} />}
          {!isOver && (moved === 'unseen' ? <MovedNotice view={view} /> : <Notice tone="error" text={error} />)}
        </div>
        <footer className="tv-dialog-foot">
          <p id={missingId} className="tv-hint appointment-missing">
            {!isOver && missing}
          </p>
          <div className="tv-buttons">
            <button className="tv-button" type="button" disabled={isRunning} data-track={`${track}.closeDialog`} onClick={onClose}>
              {buttons[0]}
            </button>
            <button
              className={`tv-button is-primary ${danger ? 'is-danger' : ''}`}
              type="submit"
              aria-busy={isRunning}
              aria-describedby={missingId}
              disabled={busy !== undefined || moved !== undefined || missing !== ''}
              data-track={trackOf(action)}
            >
              {isRunning && <span className="tv-spinner" aria-hidden />}
              {buttons[1]}
            </button>
          </div>
        </footer>
      </form>
    </ModalDialog>
  );
}

/** What is decided on, in a few words or amounts. */
export const Snapshot = ({ items }: { readonly items: readonly (readonly [label: string, value: string])[] }) => (
  <Facts look="is-rows tv-well" items={items.map(([label, value]) => ({ label, value }))} />
);

/** The user says to have understood what the action means. */
export const Agreement = ({ view: { controller, inputs, busy }, children }: DetailPartProps & { readonly children: string }) => (
  <CheckField
    label={children}
    checked={inputs.isAgreed}
    disabled={busy !== undefined}
    track={`${track}.checkbox`}
    onChange={(isAgreed) => controller.edit({ isAgreed })}
  />
);

interface ReasonCodeProps extends DetailPartProps {
  readonly name: TextInput;
  readonly label: string;
  readonly required?: boolean;
  /** For no choice. */
  readonly none: string;
  readonly options: readonly (readonly [code: string, label: string])[];
}

export const ReasonCode = ({ view: { controller, inputs, busy }, name, label, required = false, none, options }: ReasonCodeProps) => (
  <SelectField
    title={label}
    required={required}
    options={[['', none], ...options]}
    value={inputs[name]}
    disabled={busy !== undefined}
    track={`${track}.${name}`}
    onChange={(code) => controller.edit({ [name]: code })}
  />
);
