import { expect, test } from 'vitest';
import { focusWhenIdle } from './focusWhenIdle.ts';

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
