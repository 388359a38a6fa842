import { mkdir } from 'node:fs/promises';
import axe from 'axe-core';
import type { JSHandle, Page } from 'playwright-core';
import { appearanceVariables } from '#web/shared/appearance/appearanceVariables.ts';
import { findPalette, type PaletteId } from '#web/shared/appearance/palettes.ts';
import { createInspector } from './inspector.ts';

const modes = ['light', 'dark'] as const;
type Mode = (typeof modes)[number];
type Size = { readonly width: number; readonly height: number };
const widest = { width: 1440, height: 900 };
/** The second is the smallest window of the desktop host, the last one that of a small screen at 200 % zoom. */
const sizes = [widest, { width: 900, height: 650 }, { width: 400, height: 900 }, { width: 640, height: 400 }];
const lookOf = ({ width }: Size, mode: Mode) => `${width}-${mode}`;
const looks = sizes.flatMap((size) => modes.map((mode) => lookOf(size, mode)));
/** These two keep the bright colour of one's own messages in the dark. */
const palettes = ['05', '08'];
const folder = '.run/screens';
/** A colour on its way from one state to the next is neither. */
const stillness = '*, ::before, ::after { transition: none !important; animation-duration: 0s !important }';

/**
 * What holds for every screen, in light and dark, in a wide, a middle, a narrow and a low window: no breach of WCAG 2.2 AA, nothing
 * cut off or too small to read, every control reached by Tab with a visible focus, no disabled one that comes to life under the
 * pointer, the next step in the first screen, no button that looks as strong, and nothing locked because the page reads again by itself.
 * The colours hold in two bolder palettes too. Leaves a screenshot of each look under `name`.
 */
export async function checkScreen(page: Page, name: string): Promise<void> {
  const sizeBefore = page.viewportSize();
  const { theme: themeBefore = '11', mode: modeBefore = 'light' } = await page.evaluate(() => ({ ...document.documentElement.dataset }));
  const faults = new Map<string, Set<string>>();
  const note = (found: string[], look: string) => {
    for (const fault of found) faults.set(fault, new Set(faults.get(fault)).add(look));
  };
  const resize = async (size: Size) => {
    await page.setViewportSize(size);
    await page.evaluate(untilStill);
  };
  const noteContrast = async (mode: Mode, theme: string, look: string) => {
    await paint(page, mode, theme);
    note(await inspector.evaluate((inspect) => inspect.contrastFaults()), look);
  };
  /** What does not lie in the colours is alike in light and dark. */
  const noteInBoth = (found: string[], size: Size) => {
    for (const mode of modes) note(found, lookOf(size, mode));
  };

  await mkdir(folder, { recursive: true });
  const style = await page.addStyleTag({ content: stillness });
  await page.evaluate(axe.source);
  const inspector = await page.evaluateHandle(createInspector);
  const locked = await page.evaluateHandle(readAgain);
  note(await faultsUnderPointer(page, inspector), 'under the pointer');
  await resize(widest);
  for (const theme of palettes) for (const mode of modes) await noteContrast(mode, theme, `palette ${theme}-${mode}`);
  for (const size of sizes) {
    await resize(size);
    for (const mode of modes) {
      await noteContrast(mode, themeBefore, lookOf(size, mode));
      await page.screenshot({ path: `${folder}/${name}-${lookOf(size, mode)}.png` });
    }
    noteInBoth(await inspector.evaluate(async (inspect) => [...inspect.layoutFaults(), ...(await inspect.accessibilityFaults())]), size);
  }
  // In a round of its own, as moving the focus scrolls the page.
  for (const size of sizes) {
    await resize(size);
    noteInBoth(await faultsOfFocus(page, inspector, faults.size === 0), size);
  }
  note(await locked.evaluate((controls) => [...controls]), 'while it reads again');
  // Behind its last control a page hands the focus to the browser, and the next click would first bring the window to the front.
  if (!(await page.evaluate(() => document.hasFocus()))) await page.keyboard.press('Tab');
  if (faults.size > 0) throw new Error([`The screen "${name}" has faults:`, ...[...faults].map(inWords)].join('\n'));

  // The story goes on in the window as it was.
  await style.evaluate((element) => element.parentNode?.removeChild(element));
  await paint(page, modeBefore, themeBefore);
  if (sizeBefore) await page.setViewportSize(sizeBefore);
}

/** What a page shows or hides for the size of its window it hears of with the next frame, and draws some time after that. */
async function untilStill(): Promise<void> {
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  await new Promise<unknown>((idle) => requestIdleCallback(idle, { timeout: 2_000 }));
}

/**
 * Has the page read again as it does by itself, and gives the controls that are locked from now on: whoever presses one just then would
 * press in vain. Only terms must not be agreed to before they are known to be the newest.
 */
function readAgain(): Set<string> {
  const locked = new Set<string>();
  new MutationObserver((changes) => {
    for (const { target, oldValue } of changes) {
      const { localName, ariaLabel, textContent } = target as HTMLElement;
      const isLocked = oldValue === null && (target as Element).matches(':disabled:not(.agreement-gate *)');
      if (isLocked) locked.add(`${localName} "${ariaLabel ?? textContent}" is locked`);
    }
  }).observe(document, { subtree: true, attributeFilter: ['disabled'], attributeOldValue: true });
  document.dispatchEvent(new Event('visibilitychange'));
  return locked;
}

const inWords = ([fault, where]: [string, Set<string>]) =>
  `- ${fault} (${looks.every((look) => where.has(look)) ? 'everywhere' : [...where].join(', ')})`;

type InspectorHandle = JSHandle<ReturnType<typeof createInspector>>;

/** Whoever points at a disabled button must not take it for one that works. */
async function faultsUnderPointer(page: Page, inspector: InspectorHandle): Promise<string[]> {
  const faults: string[] = [];
  const disabled = await inspector.evaluateHandle((inspect) => inspect.disabledButtons());
  const count = await disabled.evaluate(({ length }) => length);
  const leave = () => page.mouse.move(0, 0);
  if (count > 0) await leave();
  for (let place = 0; place < count; place++) {
    const point = await disabled.evaluate((buttons, at) => buttons[at]?.bringIntoView(), place);
    if (!point) continue;
    await page.mouse.move(point.x, point.y);
    faults.push(...(await disabled.evaluate((buttons, at) => buttons[at]?.faults() ?? [], place)));
  }
  if (count > 0) await leave();
  return faults;
}

async function faultsOfFocus(page: Page, inspector: InspectorHandle, isPatient: boolean): Promise<string[]> {
  const tour = await inspector.evaluateHandle((inspect) => inspect.followFocus());
  const stops = await tour.evaluate((followed) => followed.stops);
  await Promise.all(Array.from({ length: stops }, () => page.keyboard.press('Tab')));
  // A long list draws more of its rows as the focus comes to them: what was missed gets another round at the pace of a hand.
  for (let more = 0; isPatient && more < stops && (await tour.evaluate((followed) => followed.hasMissed())); more++) {
    await page.keyboard.press('Tab');
  }
  return tour.evaluate((followed) => followed.faults());
}

async function paint(page: Page, mode: string, theme: string): Promise<void> {
  const colors = appearanceVariables(findPalette(theme as PaletteId), mode === 'dark');
  await page.evaluate(
    ([look, variables]) => {
      const { style, dataset } = document.documentElement;
      Object.assign(dataset, look);
      for (const [name, value] of variables) style.setProperty(name, value);
    },
    [{ mode, theme }, colors] as const,
  );
}
