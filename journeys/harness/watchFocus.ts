/**
 * Runs in every page. Whoever works by keyboard or hears the page must not be thrown back to its top: after each change of page and each
 * closed dialog the focus is somewhere that has a name. Where it is not, the console says so, which fails the journey.
 */
export function watchFocus(): void {
  if (window !== top) return;
  let actions = 0;
  const act = () => {
    actions += 1;
  };
  for (const type of ['pointerdown', 'keydown']) addEventListener(type, act, { capture: true });

  let { pathname } = location;
  Reflect.get(window, 'navigation').addEventListener('currententrychange', () => {
    const isChange = location.pathname !== pathname;
    pathname = location.pathname;
    // A page that opens by itself has its focus where every document begins.
    if (isChange && actions > 0) void check(`the way to ${pathname}`);
  });
  new MutationObserver((changes) => {
    const closed = changes.map(({ target }) => target as HTMLDialogElement).find(({ localName, open }) => localName === 'dialog' && !open);
    if (closed) void check(`the end of the dialog "${closed.ariaLabel}"`);
  }).observe(document, { subtree: true, attributeFilter: ['open'] });

  /** Once the page is still, unless its user has gone on by then. */
  async function check(occasion: string) {
    const before = actions;
    // What takes the place of a thing that is gone may itself be drawn anew, and the focus follows with the next picture.
    for (let calm = 0; calm < 3; calm = document.querySelector('[aria-busy="true"]') ? 0 : calm + 1) {
      for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
      await new Promise<unknown>((idle) => requestIdleCallback(idle));
      if (actions > before) return;
    }
    const focused = document.activeElement as HTMLElement | null;
    if (!focused || focused === document.body) console.error(`After ${occasion} nothing has the focus.`);
    else if (!nameOf(focused))
      console.error(`After ${occasion} the focus is on <${focused.localName} class="${focused.className}">, which has no name.`);
  }

  function nameOf(element: HTMLElement): string {
    const labels = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? [...(element.labels ?? [])] : [];
    const texts = [element.ariaLabel, element.title, element.textContent, element.getAttribute('placeholder')];
    return [...texts, ...labels.map((label) => label.textContent)].join('').trim() || (element.getAttribute('aria-labelledby') ?? '');
  }
}
