import { expect, test } from 'vitest';
import { focusNear, focusPlaceOf, focusWhenIdle } from './focusWhenIdle.ts';
import { enterTopDialog } from './topDialog.ts';

test('the focus returns to the button unless the user has moved on', async () => {
  document.body.innerHTML = '<button></button><input>';
  const [button, input] = [document.querySelector('button'), document.querySelector('input')];
  const focusedAfter = async () => {
    focusWhenIdle(button);
    await new Promise(requestAnimationFrame);
    return document.activeElement;
  };

  expect(await focusedAfter()).toBe(button);
  input?.focus();
  expect(await focusedAfter()).toBe(input);
  input?.blur();
  button?.remove();
  expect(await focusedAfter()).toBe(document.body);
});

test('the focus of what is gone stays near: at its row, else at the one beside it', async () => {
  const row = (name: string) => `<li><h3>${name}</h3><button>标为已读</button></li>`;
  document.body.innerHTML = `<h1>通知中心</h1><section><h2>未读</h2><ul>${['一', '二', '三'].map(row).join('')}</ul></section>`;
  const focusedWithout = async (part: 'button' | 'li') => {
    const button = document.querySelector('button');
    const place = focusPlaceOf(button);
    button?.focus();
    button?.closest(part)?.remove();
    focusNear(place);
    await new Promise(requestAnimationFrame);
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement) activeElement.blur();
    return activeElement?.textContent;
  };
  expect([await focusedWithout('button'), await focusedWithout('li'), await focusedWithout('li')]).toEqual(['一', '三', '一']);

  // Messages have no headings. Each is a place of its own.
  const message = (name: string) => `<li><article tabindex="0">${name}<button></button></article></li>`;
  document.body.innerHTML = `<h2>陈屿</h2><ul>${['一', '二'].map(message).join('')}</ul>`;
  expect(await focusedWithout('li')).toBe('二');
  expect(document.querySelector('article')?.tabIndex).toBe(0);
});

test('in a dialog without a heading the focus of what is gone stays with the dialog', async () => {
  document.body.innerHTML = '<h1>工作台</h1><dialog open aria-label="稿件.png"><button>重试</button></dialog>';
  const [dialog, button] = [document.querySelector('dialog'), document.querySelector('button')] as const;
  const leave = enterTopDialog(dialog as HTMLDialogElement);
  const place = focusPlaceOf(button);
  button?.focus();
  button?.remove();
  focusNear(place);
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(dialog);
  leave();
});
