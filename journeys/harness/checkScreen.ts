import { mkdir } from 'node:fs/promises';
import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { appearanceVariables } from '#web/shared/appearance/appearanceVariables.ts';
import { findPalette, type PaletteId } from '#web/shared/appearance/palettes.ts';
import { createInspector } from './inspector.ts';

const looks = [1440, 900, 400].flatMap((width) => ['light', 'dark'].map((mode) => ({ width, mode, name: `${width}-${mode}` })));
const folder = '.run/screens';
/** A colour on its way from one state to the next is neither. */
const stillness = '*, ::before, ::after { transition: none !important; animation-duration: 0s !important }';

/**
 * What holds for every screen, in light and dark, in a wide, a middle and a narrow window: no breach of WCAG 2.2 AA, nothing
 * cut off or too small to read, and every control reached by Tab with a visible focus. Leaves a screenshot of each under `name`.
 */
export async function checkScreen(page: Page, name: string): Promise<void> {
  const sizeBefore = page.viewportSize();
  const { theme, mode: modeBefore = 'light' } = await page.evaluate(() => ({ ...document.documentElement.dataset }));
  const paint = (mode: string) => setColors(page, mode, appearanceVariables(findPalette(theme as PaletteId), mode === 'dark'));
  const faults = new Map<string, Set<string>>();
  const inEachLook = async (findFaults: (look: string) => Promise<string[]>) => {
    for (const look of looks) {
      await page.setViewportSize({ width: look.width, height: 900 });
      await paint(look.mode);
      for (const fault of await findFaults(look.name)) faults.set(fault, new Set(faults.get(fault)).add(look.name));
    }
  };

  await mkdir(folder, { recursive: true });
  const style = await page.addStyleTag({ content: stillness });
  await page.evaluate(axe.source);
  const inspector = await page.evaluateHandle(createInspector);
  await inEachLook(async (look) => {
    await page.screenshot({ path: `${folder}/${name}-${look}.png` });
    return inspector.evaluate(async (inspect) => [...inspect.layoutFaults(), ...(await inspect.accessibilityFaults())]);
  });
  // In a round of its own, as moving the focus scrolls the page.
  await inEachLook(async () => {
    const tour = await inspector.evaluateHandle((inspect) => inspect.followFocus());
    const stops = await tour.evaluate((followed) => followed.stops);
    await Promise.all(Array.from({ length: stops }, () => page.keyboard.press('Tab')));
    // A long list draws more of its rows as the focus comes to them: what was missed gets another round at the pace of a hand.
    const isPatient = faults.size === 0;
    for (let more = 0; isPatient && more < stops && (await tour.evaluate((followed) => followed.hasMissed())); more++) {
      await page.keyboard.press('Tab');
    }
    return tour.evaluate((followed) => followed.faults());
  });
  if (faults.size > 0) throw new Error([`The screen "${name}" has faults:`, ...[...faults].map(inWords)].join('\n'));

  // The story goes on in the window as it was.
  await style.evaluate((element) => element.parentNode?.removeChild(element));
  await paint(modeBefore);
  if (sizeBefore) await page.setViewportSize(sizeBefore);
}

const inWords = ([fault, where]: [string, Set<string>]) =>
  `- ${fault} (${where.size === looks.length ? 'everywhere' : [...where].join(', ')})`;

const setColors = (page: Page, mode: string, variables: [name: string, value: string][]) =>
  page.evaluate(
    ([to, colors]) => {
      document.documentElement.dataset.mode = to;
      for (const [name, value] of colors) document.documentElement.style.setProperty(name, value);
    },
    [mode, variables] as const,
  );
