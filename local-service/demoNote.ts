/*
 * Builds one HTML string with markup, style and script when the module is loaded. The list stays
 * hidden until the page has a sign-in form with a tablist directly inside it, and from 761px on it
 * lies over the page at the left. A click writes the number into the form's first input and the
 * password into its password field, then focuses the submit button without sending. The script
 * uses the prototype's value setter and an input event, since a framework such as React can miss a
 * value that is set directly on the field.
 */
import { demoSituations } from './demoUsers.ts';

/**
 * The click handler reads data-mobile and data-password from the element that was clicked, so the
 * names must agree with it. A click on the text beside a button finds no data-mobile and does
 * nothing.
 */
const accounts = demoSituations.map(
  ([{ profile, mobile, password }, situation]) => `
    <li>
      <button type="button" class="tv-button is-small" data-mobile="${mobile}" data-password="${password}">${profile.nickname}</button>
      <p>${situation}<small>${mobile} · ${password}</small></p>
    </li>`,
);

/**
 * Stands on the sign-in page of a demo: who one can be there, and what each is in the middle of. A name fills in the form. The window app
 * knows nothing of it, for elsewhere there are no such accounts.
 */
export const demoNote = `
<aside id="demo-accounts" aria-label="演示账号">
  <h2>演示账号</h2>
  <p>点名字填入账号。在另一个浏览器里登录另一位，就能看到两边。</p>
  <ul>${accounts.join('')}
  </ul>
</aside>
<style>
  #demo-accounts {
    display: none;
    padding: var(--space-5);
    background: var(--surface);
    border: 1px solid var(--line);
    border-radius: 0.75rem;
    & h2 { font: var(--type-title); }
    & > p, & small { color: var(--ink-2); font: var(--type-small); }
    & ul { display: grid; gap: var(--space-3); margin-block-start: var(--space-4); }
    & li { display: grid; grid-template-columns: 4.5rem minmax(0, 1fr); gap: var(--space-3); align-items: start; }
    & small { display: block; }
  }
  body:has(.tv-login-form > [role='tablist']) #demo-accounts {
    display: block;
    margin: 0 var(--space-4) var(--space-8);
    @media (min-width: 761px) {
      position: absolute;
      z-index: 2;
      inset: calc(var(--titlebar-height) + var(--space-8)) auto auto var(--space-8);
      inline-size: calc(41.6% - 2 * var(--space-8));
      max-block-size: calc(100dvh - var(--titlebar-height) - 17rem);
      overflow: auto;
      margin: 0;
    }
  }
</style>
<script>
  document.getElementById('demo-accounts').addEventListener('click', ({ target }) => {
    const { mobile, password } = target.dataset;
    if (!mobile) return;
    const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set;
    for (const [selector, text] of [['input', mobile], ['input[type=password]', password]]) {
      const field = document.querySelector('.tv-login-form form ' + selector);
      if (!field) continue;
      write.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
    document.querySelector('.tv-login-form form [type=submit]')?.focus();
  });
</script>
`;
