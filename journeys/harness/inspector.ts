declare const axe: typeof import('axe-core');

/** What the screen check asks of a page. Every fault is a sentence that names its element. */
interface Inspector {
  /** Breaches of WCAG 2.2 A and AA that do not lie in the colours, and controls that do not say what they are for. */
  accessibilityFaults(): Promise<string[]>;
  /** Texts that do not stand out from what is behind them. */
  contrastFaults(): Promise<string[]>;
  /** `bringIntoView` gives where to point at a button, unless something lies over it; `faults` is asked once the pointer is there. */
  disabledButtons(): { bringIntoView(): { x: number; y: number } | undefined; faults(): string[] }[];
  /** Text too small to read, and text and controls of which a part lies where nobody can scroll to. */
  layoutFaults(): string[];
  /** Follows the focus from now on. `stops` presses of Tab lead once around the page, unless it grows meanwhile. */
  followFocus(): { readonly stops: number; hasMissed(): Promise<boolean>; faults(): string[] };
}

/** Runs in the page, so everything it needs stands inside it. */
export function createInspector(): Inspector {
  const smallestText = 12;
  const smallestTarget = 24;
  /** What is filled in or chosen, with its name. */
  const choices = ':is(.tv-field, label):has(input, select, textarea), [aria-pressed]';
  const controls = 'a[href], button, input, select, textarea, summary, [contenteditable="true"], [tabindex="0"]';
  /** Of these only one at a time is a stop of Tab; the arrow keys lead to the others. */
  const arrowKeyRoles = ['tab', 'option', 'radio', 'menuitem', 'menuitemradio', 'menuitemcheckbox', 'treeitem', 'gridcell'];
  const axes = [
    { name: 'sideways', start: 'left', end: 'right', overflow: 'overflowX', slack: 1 },
    // The line box of a text is higher than its letters.
    { name: 'in height', start: 'top', end: 'bottom', overflow: 'overflowY', slack: 4 },
  ] as const;

  const accessibilityFaults = async () => [...namingFaults(), ...(await breachesOfForm())];
  const breachesOfForm = () =>
    breaches({
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'],
      rules: {
        'target-size': { enabled: true },
        'color-contrast': { enabled: false },
        // Tab reaches what scrolls and holds no control: Chromium sees to that by itself.
        'scrollable-region-focusable': { enabled: false },
        // Names for assistive technology are given texts, and some say more than what stands on the control.
        'label-content-name-mismatch': { enabled: false },
      },
    });

  /** Who hears one control after the other, away from what stands around it, still knows what each is for. */
  function namingFaults(): string[] {
    const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
    const shown = elementsIn(dialog ?? document.body).filter((element) => element.matches(controls) && isShown(element));
    const heardIn = new Map<Element, string[]>();
    for (const control of shown.filter((element) => element.matches('a, button, summary'))) {
      // One comes to the controls of a message by the message itself, and into a group by its name.
      const row = control.closest('li, article:not([tabindex]), tr, [role="group"][aria-label]');
      const isIcon = control.ariaLabel === control.getAttribute('title');
      const subject = textOf(control, 'aria-describedby') || control.getAttribute('aria-description') || (!isIcon && labelOf(control));
      const isWholeRow = row?.textContent?.trim() === control.textContent?.trim();
      if (row && row.role !== 'group' && !subject && !isWholeRow) heardIn.set(row, [...(heardIn.get(row) ?? []), nameOf(control)]);
    }
    const alike = [...heardIn].flatMap(([row, names]) => {
      const others = [...heardIn].filter(([other]) => other !== row && other.parentElement === row.parentElement);
      return names.filter((name) => others.some(([, heard]) => heard.includes(name)));
    });
    const nameless = shown.filter((element) => !element.matches('a, button, input, select, textarea, summary') && !labelOf(element));
    return [
      ...[...new Set(alike)].map((heard) => `Several rows have a control that says only "${heard}"`),
      ...nameless.map((element) => `${describe(element)} takes the focus and has no name`),
    ];
  }
  const textOf = (element: Element, attribute: string) =>
    (element.getAttribute(attribute) ?? '')
      .split(' ')
      .map((id) => document.getElementById(id)?.textContent ?? '')
      .join('');
  const labelOf = (element: Element) => textOf(element, 'aria-labelledby') || element.ariaLabel;
  const nameOf = (element: Element) => (labelOf(element) || element.textContent || element.getAttribute('title') || '').trim();

  const contrastFaults = () => breaches({ runOnly: { type: 'rule', values: ['color-contrast'] } });

  async function breaches(options: import('axe-core').RunOptions) {
    const { violations } = await axe.run(document, { ...options, elementRef: true, iframes: false });
    return violations.flatMap(({ id, nodes }) =>
      nodes.flatMap(({ element, any, all, none }) => {
        if (id === 'target-size' && isBehindBar(element as Element)) return [];
        const reasons = [...any, ...all, ...none].map((check) => check.message);
        return `${describe(element as Element)}: ${reasons.join('; ')} [${id}]`;
      }),
    );
  }

  /** What lies half behind a bar that stays at the end of the page comes out as one scrolls. */
  function isBehindBar(element: Element): boolean {
    const { top, bottom } = element.getBoundingClientRect();
    return elementsIn(document.body).some((bar) => {
      if (!staysAtEnd(bar) || bar.contains(element)) return false;
      const edge = bar.getBoundingClientRect();
      return top < edge.bottom && bottom > edge.top;
    });
  }

  function staysAtEnd(bar: Element): boolean {
    const { position, bottom } = getComputedStyle(bar);
    return position === 'sticky' && bottom !== 'auto' && isShown(bar);
  }

  function disabledButtons() {
    const isDisabled = (element: Element) => element.matches(':is(button, [role="button"]):is(:disabled, [aria-disabled="true"])');
    const buttons = elementsIn(document.body).filter((element) => isDisabled(element) && isShown(element));
    return buttons.map((button) => {
      const lookOf = () => {
        const { color, backgroundColor, borderColor, boxShadow, textDecorationLine } = getComputedStyle(button);
        return [color, backgroundColor, borderColor, boxShadow, textDecorationLine].join();
      };
      let atRest = '';
      return {
        bringIntoView() {
          button.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
          const { x, y, width, height } = button.getBoundingClientRect();
          const point = { x: x + width / 2, y: y + height / 2 };
          atRest = lookOf();
          return button.contains(document.elementFromPoint(point.x, point.y)) ? point : undefined;
        },
        // What it waited for may have come meanwhile.
        faults: () => (!isDisabled(button) || lookOf() === atRest ? [] : [`${describe(button)} is disabled and looks alive`]),
      };
    });
  }

  function layoutFaults() {
    const faults: string[] = [];
    const shown = elementsIn(document.body).filter(isShown);
    const { scrollWidth } = document.documentElement;
    if (scrollWidth > innerWidth) {
      const widest = shown.findLast((element) => Math.round(element.getBoundingClientRect().right + scrollX) === scrollWidth);
      faults.push(`${describe(widest ?? document.body)} makes the page ${scrollWidth - innerWidth} px wider than the window`);
    }
    for (const element of shown) {
      const text = textBox(element);
      const size = Number.parseFloat(getComputedStyle(element).fontSize);
      if (text && size < smallestText) faults.push(`${describe(element)} has text of ${size} px`);
      const box = text ?? (element.matches(controls) ? element.getBoundingClientRect() : undefined);
      for (const axis of box ? axes : []) {
        const culprit = cutOff(element, box as DOMRect, axis);
        if (culprit) faults.push(`${describe(element)} is cut off ${axis.name} by ${culprit}`);
      }
    }
    return [...faults, ...rivalsOfNextStep(shown), ...hiddenNextStep(shown)];
  }

  /** The next step of a record has its button in the head of the page. Nothing else may look as if it were what to do now. */
  function rivalsOfNextStep(shown: readonly Element[]): string[] {
    const solid = shown.filter((element) => element.matches('.tv-button.is-primary:not(:disabled, dialog *)'));
    const next = solid.find((button) => button.closest('.record-next'));
    const rivals = next ? solid.filter((button) => !button.closest('.record-next')) : [];
    return rivals.map((rival) => `${describe(rival)} looks as strong as the next step`);
  }

  /**
   * Whoever opens a screen sees what to do next. The head of a record says it, and has the button for it if there is one. Elsewhere it is
   * the solid button, or the first field before that. In a narrow window a form has its buttons at its end.
   */
  function hiddenNextStep(shown: readonly Element[]): string[] {
    const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
    const view = shown.filter((element) => !dialog || dialog.contains(element));
    // In a grid the button of each card is a soft one.
    const solid = view.filter((element) => element.matches('.tv-button.is-primary:not(:disabled, .tv-grid *)') && !endsForm(element));
    const head = view.find((element) => element.matches('.record-next'));
    const inHead = solid.filter((button) => head?.contains(button));
    const fields = view.filter((element) => element.matches(`:is(${choices}):not(header *, .tv-subject *)`));
    const firstBefore = (button: Element) =>
      fields.find((field) => field.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING) ?? button;
    const steps = head ? [inHead[0] ?? head] : solid.flatMap((button) => [button, firstBefore(button)]);
    return steps.length === 0 || steps.some(isInFirstScreen) ? [] : [`${describe(steps[0] as Element)} lies below the first screen`];
  }
  const endsForm = (button: Element) => {
    const bar = button.closest('.tv-actionbar');
    return bar !== null && getComputedStyle(bar).position === 'static';
  };

  function isInFirstScreen(element: Element): boolean {
    for (let holder = parentOf(element); holder; holder = parentOf(holder)) {
      // A talk opens at its end.
      holder.scrollTop = holder.matches('.message-scroll') ? holder.scrollHeight : 0;
    }
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + Math.min(height, smallestTarget) - 1));
  }

  /** Goes from the box up to the window, and names the first that hides a part of it for good. */
  function cutOff(element: Element, box: DOMRect, axis: (typeof axes)[number]): string | undefined {
    let { [axis.start]: start, [axis.end]: end } = box;
    let position = 'static';
    for (let holder: Element | null = element; holder && holder !== document.documentElement; holder = parentOf(holder)) {
      const style = getComputedStyle(holder);
      const isPassedBy = position === 'fixed' || (position === 'absolute' && style.position === 'static');
      if (isPassedBy) continue;
      position = style.position;
      if (style[axis.overflow] === 'visible') continue;
      const edge = holder.getBoundingClientRect();
      const scrolls = ['auto', 'scroll'].includes(style[axis.overflow]);
      const shortens = style.textOverflow === 'ellipsis' || style.webkitLineClamp !== 'none';
      const isBeyond = start < edge[axis.start] - axis.slack || end > edge[axis.end] + axis.slack;
      if (isBeyond && !scrolls && !shortens) return describe(holder);
      ({ [axis.start]: start, [axis.end]: end } = edge);
    }
    const scrolls = axis.start === 'top' && position !== 'fixed';
    const isBeyond = start < -axis.slack || end > (axis.start === 'top' ? innerHeight : innerWidth) + axis.slack;
    return isBeyond && !scrolls ? 'the window' : undefined;
  }

  function followFocus() {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    const expected = new Map<Element, string>();
    const expectStopsIn = (part: Element) => {
      for (const element of elementsIn(part)) {
        if (!expected.has(element) && isShown(element) && isTabStop(element)) expected.set(element, look(element));
      }
    };
    expectStopsIn(document.body);
    const reached = new Set<Element>();
    const unmarked = new Set<Element>();
    const onFocus = (event: Event) => {
      const control = event.composedPath()[0] as Element;
      reached.add(control);
      // Tab passes a button that waits for an answer.
      for (const stop of expected.keys()) if (stop.matches(':disabled')) expected.delete(stop);
      // In a text field the caret shows the focus.
      if (look(control) === expected.get(control) && !control.matches(':read-write')) unmarked.add(control);
      // Some controls are there only once the focus is on what they belong to.
      expectStopsIn(control);
    };
    document.addEventListener('focusin', onFocus);
    const missed = () => [...expected.keys()].filter((control) => control.isConnected && !reached.has(control));
    return {
      /** Answers once the page has drawn what the last press led to. */
      async hasMissed() {
        for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
        return missed().length > 0;
      },
      stops: elementsIn(document.body).filter((element) => element.matches(controls)).length + 2,
      faults() {
        document.removeEventListener('focusin', onFocus);
        return [
          ...missed().map((control) => `${describe(control)} is never reached by Tab`),
          ...[...unmarked].map((control) => `${describe(control)} looks the same with and without the focus`),
          ...elementsIn(document.body)
            .filter(coversFocus)
            .map((bar) => `${describe(bar)} lies over what has the focus`),
        ];
      },
    };
  }

  /** The page takes what is behind a bar that stays at its end for seen, unless it was told to scroll further. */
  function coversFocus(bar: Element): boolean {
    if (!staysAtEnd(bar)) return false;
    const { bottom } = getComputedStyle(bar);
    let page = parentOf(bar);
    while (page && page !== document.documentElement && !/auto|scroll/.test(getComputedStyle(page).overflowY)) page = parentOf(page);
    if (!page || page.scrollHeight <= page.clientHeight) return false;
    return (
      bar.getBoundingClientRect().height + Number.parseFloat(bottom) > (Number.parseFloat(getComputedStyle(page).scrollPaddingBottom) || 0)
    );
  }

  function isTabStop(element: Element) {
    const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
    return (
      element.matches(`:is(${controls}):not(:disabled, [inert] *)`) &&
      !(arrowKeyRoles.includes(element.role ?? '') || element.matches('[type="radio"]')) &&
      (!dialog || dialog.contains(element))
    );
  }

  /** All by which a focused control can stand out: itself, what is drawn beside it, and what it stands in. */
  function look(control: Element) {
    const around = [control, control.nextElementSibling, control.parentElement, control.parentElement?.parentElement];
    return around
      .filter((element) => element instanceof Element && isShown(element))
      .flatMap((element) => [undefined, '::before', '::after'].map((part) => getComputedStyle(element as Element, part)))
      .map((style) => [
        style.outlineStyle !== 'none' && style.outline,
        style.boxShadow,
        style.border,
        style.background,
        style.textDecoration,
      ])
      .join();
  }

  function elementsIn(root: ParentNode): Element[] {
    return [...root.querySelectorAll('*')].flatMap((element) => [element, ...(element.shadowRoot ? elementsIn(element.shadowRoot) : [])]);
  }

  function parentOf(element: Element): Element | null {
    return element.parentElement ?? (element.getRootNode() as ShadowRoot).host ?? null;
  }

  function isShown(element: Element) {
    const { width, height } = element.getBoundingClientRect();
    return width > 1 && height > 1 && element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  }

  function textBox(element: Element): DOMRect | undefined {
    const texts = [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());
    const [first, last] = [texts[0], texts.at(-1)];
    if (!first || !last) return undefined;
    const range = document.createRange();
    range.setStartBefore(first);
    range.setEndAfter(last);
    return range.getBoundingClientRect();
  }

  function describe(element: Element) {
    const classes = [...element.classList].map((name) => `.${name}`).join('');
    const words = (element.getAttribute('aria-label') ?? element.textContent ?? '').trim().replace(/\s+/g, ' ');
    return `${element.localName}${element.id && `#${element.id}`}${classes}${words && ` "${words.slice(0, 40)}"`}`;
  }

  return { accessibilityFaults, contrastFaults, disabledButtons, layoutFaults, followFocus };
}
