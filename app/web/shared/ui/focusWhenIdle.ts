import { topDialog } from './topDialog.ts';

type Found = HTMLElement | null | undefined;

const headings = 'h1, h2, h3, h4';
/** Where the focus can rest. A row of a talk has no heading, and is a place itself. */
const restingPlaces = `${headings}, :scope > article[tabindex]`;

/** Whether the user is nowhere: on nothing, on what is locked, or on a heading or dialog, which has the focus only while nothing else does. */
export const isFocusIdle = (): boolean => document.activeElement?.matches(`body, dialog, :disabled, ${headings}`) ?? true;

/** Gives the focus to an element, unless the user has moved on in the meantime. */
export function focusWhenIdle(element: Found | (() => Found)): void {
  requestAnimationFrame(() => {
    if (!isFocusIdle() || document.visibilityState !== 'visible') return;
    (typeof element === 'function' ? element() : element)?.focus({ preventScroll: true });
  });
}

const textFields = 'textarea, input:not([type="checkbox"], [type="radio"], [type="file"])';
let writes = false;

/** Whether the user has turned to a text since they last pressed a button: what they wait for must not call them away from it. */
export const isWriting = () => writes;

let choosesTab = false;

/** Whether the user goes through tabs by the arrows: what stands behind one of them must not take the focus on the way. */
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
    // An arrow that comes before the next tabs does nothing.
    const isEarly = event instanceof KeyboardEvent && event.key.startsWith('Arrow') && isFocusIdle();
    if (!isEarly) choosesTab = false;
  };
  for (const type of ['keydown', 'pointerdown']) document.addEventListener(type, goOn, { signal, capture: true });
}

let behindDialog: HTMLElement | undefined;

/** Leads the user to what became of a command, unless they write elsewhere by then. Behind an open dialog it waits for its end. */
export function leadFocus(element: Found): void {
  if (writes && !isFocusIdle()) return;
  const dialog = topDialog();
  if (element && dialog && !dialog.contains(element)) behindDialog = element;
  else element?.focus();
}

/** At the end of a dialog: to what became of its command, or else to what has opened it. */
export function focusAfterDialog(opener: FocusPlace): void {
  const outcome = behindDialog;
  behindDialog = undefined;
  if (outcome?.isConnected) leadFocus(outcome);
  else focusNear(opener);
}

/** Leads from the button that has added a row to what is to be filled in there. */
export function focusAddedRow(button: HTMLElement): void {
  const part = button.closest('section, fieldset');
  requestAnimationFrame(() => part?.querySelector<HTMLElement>('.tv-rows > :last-child input')?.focus());
}

/** Leads to the first field of a form that has to be mended, as soon as it is marked. */
export function focusFault(form: HTMLElement | null | undefined): void {
  requestAnimationFrame(() => focusField(form?.querySelector<HTMLElement>('[aria-invalid="true"]')));
}

/** Leads to a field with all that is said below it. By itself the page would show no more than the caret. */
export function focusField(field: Found): void {
  field?.focus();
  field?.closest('.tv-field')?.scrollIntoView({ block: 'nearest' });
}

/** An element and all that hold it, from the inside outwards, each with what stands beside it. */
export type FocusPlace = readonly (readonly [holder: Element, ...neighbours: (Element | null)[]])[];

export function focusPlaceOf(element: Element | null): FocusPlace {
  const place: FocusPlace[number][] = [];
  for (let holder = element; holder; holder = holder.parentElement) {
    place.push([holder, holder.nextElementSibling, holder.previousElementSibling]);
  }
  return place;
}

/**
 * What had the focus may be gone, as after a deletion, or locked, and the focus would fall to the top of the window. It goes to the next
 * heading or message, which says where one is and does nothing when a key is pressed once more.
 */
export function focusNear(place: FocusPlace): void {
  focusWhenIdle(() => {
    const [[element] = []] = place;
    if (document.activeElement?.matches(headings)) return undefined;
    // A dialog that locks what has opened it gives the focus back a moment too early.
    if (element?.isConnected && element.checkVisibility() && !element.matches(':disabled')) return element as HTMLElement;
    const places = place.flatMap(([holder, ...neighbours]) => (holder.isConnected ? [holder] : neighbours)).map(restingPlaceIn);
    // A picture over the whole window has no heading, but a name.
    const near = places.find((found) => found !== undefined) ?? topDialog();
    if (near?.matches(`${headings}, dialog`)) near.tabIndex = -1;
    return near;
  });
}

/** Behind a dialog nothing can have the focus. */
function restingPlaceIn(part: Element | null): HTMLElement | undefined {
  if (!part?.isConnected) return undefined;
  const found = part.matches(restingPlaces) ? [part as HTMLElement] : [...part.querySelectorAll<HTMLElement>(restingPlaces)];
  // Whoever answers in a talk stays in it.
  if (part.matches('.message-scroll')) found.push(part as HTMLElement);
  const dialog = topDialog();
  const place = found.find((near) => near.checkVisibility() && (!dialog || dialog.contains(near)));
  // A talk moves on to what is new. What it has left above its upper edge is no place where one sees the focus.
  const talk = place?.parentElement?.closest<HTMLElement>('.message-scroll');
  return talk && place && place.getBoundingClientRect().bottom <= talk.getBoundingClientRect().top ? talk : place;
}
