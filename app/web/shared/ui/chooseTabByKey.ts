import type { KeyboardEvent } from 'react';
import { noteTabChosen } from './focusWhenIdle.ts';

/** The `onKeyDown` of the buttons in a tab list: the arrows, Home and End choose another tab and take the focus there. */
export function chooseTabByKey<Tab>(event: KeyboardEvent<HTMLButtonElement>, tabs: readonly Tab[], choose: (tab: Tab) => void): void {
  // With Alt or the Command key an arrow leads back to the last page.
  if (event.altKey || event.ctrlKey || event.metaKey) return;
  const buttons = Array.from(event.currentTarget.parentElement?.querySelectorAll('button') ?? []);
  const at = buttons.indexOf(event.currentTarget);
  const last = tabs.length - 1;
  const place = { ArrowLeft: at > 0 ? at - 1 : last, ArrowRight: at < last ? at + 1 : 0, Home: 0, End: last }[event.key] ?? at;
  const tab = tabs[place];
  if (place === at || tab === undefined) return;
  event.preventDefault();
  noteTabChosen();
  choose(tab);
  buttons[place]?.focus();
}
