import { act, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { setDisplayLanguage } from '#web/shared/i18n/displayLanguage.ts';
import { CloudFdeEntry } from './CloudFdeEntry.tsx';

test('banner and row bear the same name and speak the display language', async () => {
  render(
    <MemoryRouter>
      <CloudFdeEntry />
      <CloudFdeEntry banner />
    </MemoryRouter>,
  );
  const shown = (name: string) => screen.getAllByRole('link', { name }).map(({ textContent }) => textContent);
  expect(shown('云 FDE, 帮你办事，带你用懂 AI')).toEqual(['云 FDE帮你办事，带你用懂 AI', '云 FDE边办事，边教你用懂 AI挑选云 FDE']);
  await act(() => setDisplayLanguage('en'));
  expect(shown('Cloud FDE, Get things done with AI')).toEqual([
    'Cloud FDEGet things done with AI',
    'Cloud FDEGet things done and learn AIChoose Cloud FDE',
  ]);
  await act(() => setDisplayLanguage('zh-CN'));
});
