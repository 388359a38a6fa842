/**
 * Runs in every page. Whoever works by keyboard or hears the page must not be thrown back to its top: after each pressed button, each change
 * of page and each closed dialog the focus is somewhere that has a name. Out of a dialog that was cancelled it comes back to where it was,
 * and a field that is marked as wrong says why. Where that is not so, the console says it, which fails the journey.
 */
export function watchFocus(): void {
  if (window !== top) return;
  let actions = 0;
  let pressed: Element | undefined;
  const openers = new WeakMap<Element, HTMLElement>();
  const act = () => {
    actions += 1;
  };
  for (const type of ['pointerdown', 'keydown', 'input']) addEventListener(type, act, { capture: true });
  addEventListener(
    'click',
    ({ target, isTrusted }) => {
      pressed = (isTrusted && (target as Element).closest('button, a[href], summary')) || undefined;
      if (pressed) void check(`the press of "${nameOf(pressed)}"`);
    },
    { capture: true },
  );
  addEventListener(
    'focusin',
    ({ target, relatedTarget }) => {
      const dialog = (target as Element).closest('dialog');
      if (dialog && relatedTarget instanceof HTMLElement && !dialog.contains(relatedTarget)) openers.set(dialog, relatedTarget);
      if ((target as Element).ariaInvalid === 'true') requestAnimationFrame(() => checkFault(target as Element));
    },
    { capture: true },
  );

  let { pathname } = location;
  Reflect.get(window, 'navigation').addEventListener('currententrychange', () => {
    const isChange = location.pathname !== pathname;
    pathname = location.pathname;
    // A page that opens by itself has its focus where every document begins.
    if (isChange && actions > 0) void check(`the way to ${pathname}`);
  });
  new MutationObserver((changes) => {
    const closed = changes.map(({ target }) => target as HTMLDialogElement).find(({ localName, open }) => localName === 'dialog' && !open);
    if (!closed) return;
    const isCancelled = pressed && closed.contains(pressed) && /^(取消|关闭|暂不)/.test(nameOf(pressed));
    void check(`the end of the dialog "${closed.ariaLabel}"`, isCancelled ? openers.get(closed) : undefined);
  }).observe(document, { subtree: true, attributeFilter: ['open'] });

  /** Once the page is still, unless its user has gone on by then. */
  async function check(occasion: string, opener?: HTMLElement) {
    const before = actions;
    // What is locked waits for its outcome, and gets the focus back with it.
    const isBusy = () => document.querySelector('[aria-busy="true"]') !== null || (pressed?.isConnected && pressed.matches(':disabled'));
    // What takes the place of a thing that is gone may itself be drawn anew, or go because somebody else has done the next step. The focus
    // follows with the next picture, and only where it stays is looked at.
    let focused: Element | null = null;
    for (let calm = 0; calm < 3; calm = isBusy() || focused !== document.activeElement ? 0 : calm + 1) {
      focused = document.activeElement;
      for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
      await new Promise<unknown>((idle) => requestIdleCallback(idle));
      if (actions > before) return;
    }
    if (!focused || focused === document.body) console.error(`After ${occasion} nothing has the focus.`);
    else if (!nameOf(focused)) console.error(`After ${occasion} the focus is on ${placeOf(focused)}, which has no name.`);
    else if (opener?.checkVisibility() && !opener.matches(':disabled') && focused !== opener)
      console.error(`After ${occasion} the focus is on ${placeOf(focused)}, and not back on "${nameOf(opener)}".`);
  }

  function checkFault(field: Element) {
    const texts = (field.getAttribute('aria-describedby') ?? '').split(' ').map((id) => document.getElementById(id)?.textContent);
    if (field.ariaInvalid === 'true' && ![...texts, field.getAttribute('title')].join('').trim())
      console.error(`The field "${nameOf(field)}" is wrong, and does not say why.`);
  }

  function nameOf(element: Element): string {
    const labels = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? [...(element.labels ?? [])] : [];
    const texts = [element.ariaLabel, element.getAttribute('title'), element.textContent, element.getAttribute('placeholder')];
    const named = [...texts, ...labels.map((label) => label.textContent), element.querySelector('img')?.alt].find((text) => text?.trim());
    return named?.trim() ?? element.getAttribute('aria-labelledby') ?? '';
  }

  function placeOf({ localName, className }: Element): string {
    return `<${localName} class="${className}">`;
  }
}
