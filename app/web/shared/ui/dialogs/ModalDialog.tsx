import { type KeyboardEvent, type MouseEvent, type ReactNode, type RefObject, type SyntheticEvent, useLayoutEffect, useRef } from 'react';
import { focusAfterDialog, focusPlaceOf, textFields } from '#web/shared/ui/focusWhenIdle.ts';
import { enterTopDialog, raise } from '#web/shared/ui/topDialog.ts';

interface ModalDialogProps {
  readonly open: boolean;
  readonly label: string;
  /** The id of the text that screen readers read after the label. Without it, they read all texts of a question. */
  readonly describedBy?: string;
  /** For what interrupts the user. */
  readonly role?: 'alertdialog';
  /** The user wants out. The dialog stays until `open` is false. */
  readonly onCancel: () => void;
  /** Without it, the dialog begins with the field that it opens with, or else with its first control. */
  readonly initialFocus?: RefObject<HTMLElement | null>;
  /** Something runs that must not be left: the ways out do nothing. */
  readonly busy?: boolean;
  readonly cancelOnBackdrop?: boolean;
  /** `is-wide`, `is-viewer` or `is-danger`. */
  readonly className?: string;
  /** The element code of the dialog itself. */
  readonly track?: string;
  readonly children: ReactNode;
}

export const ModalDialog = ({ open, ...dialog }: ModalDialogProps) => (open ? <OpenDialog {...dialog} /> : null);

function OpenDialog({
  label,
  describedBy,
  role,
  onCancel,
  initialFocus,
  busy = false,
  cancelOnBackdrop,
  className = '',
  track,
  children,
}: Omit<ModalDialogProps, 'open'>) {
  const dialog = useRef<HTMLDialogElement>(null);

  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const opener = focusPlaceOf(document.activeElement);
    element.showModal();
    if (!element.hasAttribute('aria-describedby')) describeQuestion(element);
    const leave = enterTopDialog(element);
    (initialFocus ? initialFocus.current : openingField(element))?.focus();
    bringIntoView(element.querySelector('.tv-notice:is(.is-error, .is-warning)'));
    const notices = new MutationObserver(showNotice);
    notices.observe(element, { subtree: true, childList: true });
    return () => {
      leave();
      notices.disconnect();
      // Closing, unlike removing, gives the focus back. What opened the dialog may be gone by now.
      element.close();
      focusAfterDialog(opener);
    };
  }, [initialFocus]);

  // The second click of a double click was meant for what stood here before: it must neither close nor answer what nobody has read.
  const isTouched = useRef(false);
  const dropStrayClick = (event: MouseEvent) => {
    if (event.detail < 2) isTouched.current = true;
    if (isTouched.current) return;
    event.preventDefault();
    event.stopPropagation();
  };

  const cancel = (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (!busy) onCancel();
  };

  return (
    <dialog
      ref={dialog}
      className={`tv-dialog ${className}`}
      role={role}
      aria-label={label}
      aria-describedby={describedBy}
      aria-busy={busy}
      data-track={track}
      onKeyDown={(event) => {
        // While a text is composed, Escape belongs to the input method.
        if (event.key === 'Escape' && !event.nativeEvent.isComposing) cancel(event);
        if (event.key === 'Tab') wrapFocus(event);
      }}
      onMouseDownCapture={dropStrayClick}
      onClickCapture={dropStrayClick}
      onMouseDown={(event) => {
        if (cancelOnBackdrop && event.target === event.currentTarget) cancel(event);
      }}
      onCancel={(event) => {
        // A file input inside reports its own cancel here too.
        if (event.target === event.currentTarget) cancel(event);
      }}
      onClose={({ currentTarget }) => {
        if (currentTarget.open) return;
        // When Escape is pressed repeatedly, the browser closes a dialog even if its cancel event was prevented.
        currentTarget.showModal();
        for (const popover of currentTarget.querySelectorAll<HTMLElement>(':scope > [popover]')) {
          popover.hidePopover();
          raise(popover);
        }
      }}
    >
      {children}
    </dialog>
  );
}

/** Scrolls to a new notice: in a low window it may appear below the visible part, and it may be about money. */
function showNotice(changes: readonly MutationRecord[]): void {
  const added = changes.flatMap(({ addedNodes }) => [...addedNodes]).filter((node) => node instanceof Element);
  bringIntoView(added.map(newsIn).find(Boolean));
}

const newsIn = (added: Element) => (added.matches('.tv-notice, [role="alert"]') ? added : added.querySelector('[role="alert"]'));

const bringIntoView = (notice: Element | null | undefined) => notice?.scrollIntoView({ block: 'nearest' });

let lastTextId = 0;

/** Has screen readers read out what the user says yes to. In a dialog with fields, they read the fields one by one. */
function describeQuestion(dialog: HTMLDialogElement): void {
  if (dialog.querySelector('input, textarea, select')) return;
  const texts = [...dialog.querySelectorAll('.tv-dialog-head > p, .tv-dialog-body > :is(p, dl)')].slice(0, 4);
  for (const text of texts) {
    lastTextId += 1;
    text.id ||= `dialog-text-${lastTextId}`;
  }
  if (texts.length > 0) dialog.setAttribute('aria-describedby', texts.map(({ id }) => id).join(' '));
}

const tabStops = ':is(a[href], button, input, select, textarea, summary, [tabindex="0"]):not(:disabled, [tabindex="-1"])';

/** The field that is the first thing to do in a dialog, so that one can type at once. */
function openingField(dialog: HTMLDialogElement): HTMLElement | undefined {
  const body = dialog.querySelector('.tv-dialog-body');
  const first = body?.querySelector<HTMLElement>(tabStops);
  if (!body || !first) return undefined;
  // A choice that is made already is there to be read, and an arrow key would change it.
  const isToFill = first.matches(textFields) || (first instanceof HTMLSelectElement && first.value === '');
  // The dialog would scroll to it, away from what has to be read first.
  const isInView = first.getBoundingClientRect().bottom <= body.getBoundingClientRect().bottom;
  // On a touch screen it would open the keyboard over the dialog.
  return isToFill && isInView && window.matchMedia('(hover: hover)').matches ? first : undefined;
}

/** Leads from the last control to the first and back, where the browser would leave the page. */
function wrapFocus(event: KeyboardEvent<HTMLDialogElement>): void {
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(tabStops)].filter((stop) => stop.checkVisibility());
  // What holds the focus without being a stop, such as a heading, stands before them all.
  const at = stops.findIndex((stop) => stop.matches(':focus'));
  const isLeaving = event.shiftKey ? at <= 0 : at === stops.length - 1;
  if (!isLeaving) return;
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
}
