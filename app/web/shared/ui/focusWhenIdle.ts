import { topDialog } from './topDialog.ts';

type Found = HTMLElement | null | undefined;

const headings = 'h1, h2, h3, h4';
/** Where the focus can rest: on headings, and on the messages of a conversation, which have none. */
const restingPlaces = `${headings}, :scope > article[tabindex]`;

/** Whether the focus is free to move: on nothing, on a disabled control, or on a heading or dialog, which only stands in for others. */
export const isFocusIdle = (): boolean => document.activeElement?.matches(`body, dialog, :disabled, ${headings}`) ?? true;

/** Gives the focus to an element, unless the user has moved on in the meantime. */
export function focusWhenIdle(element: Found | (() => Found)): void {
  requestAnimationFrame(() => {
    if (!isFocusIdle() || document.visibilityState !== 'visible') return;
    (typeof element === 'function' ? element() : element)?.focus({ preventScroll: true });
  });
}

export const textFields = 'textarea, input:not([type="checkbox"], [type="radio"], [type="file"])';
let writes = false;

/** Whether the last thing the user clicked or filled in was a text field. Then the outcome of a command must not take the focus from it. */
export const isWriting = () => writes;

let choosesTab = false;

/** Whether the user goes through tabs by the arrow keys. Then the page behind a tab must not take the focus. */
export const isChoosingTab = () => choosesTab;

export function noteTabChosen(): void {
  choosesTab = true;
}

export function watchActs(signal: AbortSignal): void {
  const note = ({ target }: Event) => {
    writes = target instanceof Element && target.matches(textFields);
  };
  for (const type of ['click', 'input', 'submit']) document.addEventListener(type, note, { signal, capture: true });
  const goOn = (event: Event) => {
    // An arrow key that is pressed before the next tabs are drawn does nothing, so it does not count.
    const isEarly = event instanceof KeyboardEvent && event.key.startsWith('Arrow') && isFocusIdle();
    if (!isEarly) choosesTab = false;
  };
  for (const type of ['keydown', 'pointerdown']) document.addEventListener(type, goOn, { signal, capture: true });
}

let behindDialog: HTMLElement | undefined;

/** Moves the focus to the outcome of a command, unless the user writes elsewhere by then. Behind an open dialog it waits for its end. */
export function focusOutcome(element: Found): void {
  if (writes && !isFocusIdle()) return;
  const dialog = topDialog();
  if (element && dialog && !dialog.contains(element)) behindDialog = element;
  else element?.focus();
}

/** When a dialog closes, the focus goes to the outcome of its command, or else to what has opened the dialog. */
export function focusAfterDialog(opener: FocusPlace): void {
  const outcome = behindDialog;
  behindDialog = undefined;
  if (outcome?.isConnected) focusOutcome(outcome);
  else focusNear(opener);
}

/** Moves the focus from the button that has added a row to the first field of that row. */
export function focusAddedRow(button: HTMLElement): void {
  const part = button.closest('section, fieldset');
  requestAnimationFrame(() => part?.querySelector<HTMLElement>('.tv-rows > :last-child input')?.focus());
}

/** Moves the focus to the first field of a form that is marked as invalid, as soon as it is marked. */
export function focusFault(form: HTMLElement | null | undefined): void {
  requestAnimationFrame(() => focusField(form?.querySelector<HTMLElement>('[aria-invalid="true"]')));
}

/** Moves the focus to a field, and shows the text below it, too. The browser would scroll only as far as the caret. */
export function focusField(field: Found): void {
  field?.focus();
  field?.closest('.tv-field')?.scrollIntoView({ block: 'nearest' });
}

/** An element and its ancestors, from the inside outwards, each with its neighbours. */
export type FocusPlace = readonly (readonly [holder: Element, ...neighbours: (Element | null)[]])[];

export function focusPlaceOf(element: Element | null): FocusPlace {
  const place: FocusPlace[number][] = [];
  for (let holder = element; holder; holder = holder.parentElement) {
    place.push([holder, holder.nextElementSibling, holder.previousElementSibling]);
  }
  return place;
}

/**
 * For when the element with the focus is gone, as after a deletion, or disabled: the focus would fall to the top of the window. It goes to
 * the next heading or message, which tells the user where they are and does nothing when a key is pressed once more.
 */
export function focusNear(place: FocusPlace): void {
  focusWhenIdle(() => {
    const [[element] = []] = place;
    if (document.activeElement?.matches(headings)) return undefined;
    // It can have the focus after all. A dialog gives it back a moment too early, while the button that opened it is still disabled.
    if (element?.isConnected && element.checkVisibility() && !element.matches(':disabled')) return element as HTMLElement;
    const places = place.flatMap(([holder, ...neighbours]) => (holder.isConnected ? [holder] : neighbours)).map(restingPlaceIn);
    // A picture over the whole window has no heading. Then its dialog gets the focus, which has a name.
    const near = places.find((found) => found !== undefined) ?? topDialog();
    if (near?.matches(`${headings}, dialog`)) near.tabIndex = -1;
    return near;
  });
}

/** The first place in this part of the page where the focus can rest. While a dialog is open, that is only within the dialog. */
function restingPlaceIn(part: Element | null): HTMLElement | undefined {
  if (!part?.isConnected) return undefined;
  const found = part.matches(restingPlaces) ? [part as HTMLElement] : [...part.querySelectorAll<HTMLElement>(restingPlaces)];
  // In a conversation the focus can also rest on the list of messages, so that a user who answers stays there.
  if (part.matches('.message-scroll')) found.push(part as HTMLElement);
  const dialog = topDialog();
  const place = found.find((near) => near.checkVisibility() && (!dialog || dialog.contains(near)));
  // A conversation scrolls to new messages. If the place is above the visible part by now, the list gets the focus instead.
  const talk = place?.parentElement?.closest<HTMLElement>('.message-scroll');
  return talk && place && place.getBoundingClientRect().bottom <= talk.getBoundingClientRect().top ? talk : place;
}
