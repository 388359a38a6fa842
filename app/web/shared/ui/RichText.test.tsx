import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { RichText } from './RichText.tsx';

test('nobody sees the marks of a text that is about to be set, and a plain one stands there at once', async () => {
  render(
    <>
      <RichText text="先看**口径**" />
      <RichText text="共 12 条" />
    </>,
  );
  const coming = document.querySelectorAll('.rich-text-coming');
  expect([...coming].map(({ textContent }) => textContent)).toEqual(['先看**口径**']);
  await screen.findByText('口径', { selector: 'strong' });
  expect(document.querySelector('.rich-text-coming')).toBeNull();
});
