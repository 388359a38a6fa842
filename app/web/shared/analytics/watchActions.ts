import { pageCodeOf } from '#web/shared/pages.ts';
import { trackEvent, trackForOpenView } from './analytics.ts';

const scrollPauseMs = 150;
const scrollMarks = [25, 50, 75, 100];

/** Records what the user does on the page: clicks, filters, uploads, forms, searches and how far it is read. */
export function watchActions(visit: AbortSignal): void {
  onElements(visit, 'click', (target) => {
    const tracked = target.closest('[data-track]');
    if (tracked && !tracked.matches(':disabled, [aria-disabled="true"]'))
      trackEvent('click', destinationCode(tracked) || elementCode(tracked));
  });
  onElements(visit, 'change', (field) => {
    if (field instanceof HTMLSelectElement) trackEvent('filter_change', elementCode(field));
    else if (field instanceof HTMLInputElement && field.files) trackEvent('upload_select', elementCode(field), field.files.length);
  });
  onElements(visit, 'keydown', (field, { key, isComposing }) => {
    // While Chinese is being composed, Enter only takes the text over.
    if (key === 'Enter' && !isComposing && field.closest('[data-analytics-kind="search"]')) trackEvent('search', elementCode(field));
  });
  watchForms(visit);
  watchScrollDepth(visit);
}

function watchForms(visit: AbortSignal): void {
  const touched = new Set<HTMLFormElement>();
  const submitted = new Set<Element>();
  const touch = (field: Element) => {
    const form = field.closest('form');
    if (form) touched.add(form);
  };
  onElements(visit, 'input', touch);
  onElements(visit, 'change', touch);
  onElements(visit, 'submit', (form) => {
    submitted.add(form);
    trackEvent('form_submit', formCode(form));
  });
  visit.addEventListener('abort', () => {
    for (const form of touched) if (!submitted.has(form)) trackForOpenView('form_abandon', formCode(form));
  });
}

function watchScrollDepth(visit: AbortSignal): void {
  const reached = new Set<number>();
  const record = ({ scrollTop, clientHeight, scrollHeight }: Element) => {
    if (scrollHeight <= clientHeight) return;
    // On scaled displays the end of the page is up to one pixel short of its height.
    const depth = (100 * (scrollTop + clientHeight + 1)) / scrollHeight;
    for (const mark of scrollMarks) {
      if (mark > depth || reached.has(mark)) continue;
      reached.add(mark);
      trackEvent('scroll_depth', 'reading', mark);
    }
  };

  let isCheckPlanned = false;
  const planCheck = ({ target }: Event) => {
    if (isCheckPlanned) return;
    isCheckPlanned = true;
    setTimeout(() => {
      isCheckPlanned = false;
      const scrolled = target instanceof Element ? target : document.scrollingElement;
      if (scrolled && !visit.aborted) record(scrolled);
    }, scrollPauseMs);
  };
  document.addEventListener('scroll', planCheck, { capture: true, passive: true, signal: visit });
}

/** Handles the events of all elements before the page does, except those inside `data-track-ignore`. */
function onElements<Type extends keyof DocumentEventMap>(
  visit: AbortSignal,
  type: Type,
  handle: (target: Element, event: DocumentEventMap[Type]) => void,
): void {
  const listener = (event: DocumentEventMap[Type]) => {
    if (event.target instanceof Element && !event.target.closest('[data-track-ignore]')) handle(event.target, event);
  };
  document.addEventListener(type, listener, { capture: true, signal: visit });
}

const elementCode = (element: Element) => element.closest('[data-track]')?.getAttribute('data-track') ?? '';
const formCode = (form: Element) => form.getAttribute('data-track') || 'form';

/** The element code for a link within the app: the page that it leads to. Element codes have no "*". */
function destinationCode(tracked: Element): string {
  if (!(tracked instanceof HTMLAnchorElement) || tracked.origin !== location.origin) return '';
  const page = pageCodeOf(tracked.pathname);
  return page && `navigation.${page.replace('/*', '')}`;
}
