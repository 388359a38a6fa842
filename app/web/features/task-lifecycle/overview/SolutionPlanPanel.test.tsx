import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { SolutionPlanPanel } from './SolutionPlanPanel.tsx';

vi.mock('#web/shared/ui/MarkdownText.tsx', () => {
  throw new TypeError('Failed to fetch dynamically imported module');
});

test('a plan can be read though the module that sets it cannot be fetched', async () => {
  serve(() => json({ code: 0, data: { planMarkdown: '先校对，再翻译' } }));
  render(<SolutionPlanPanel taskId="7" />);
  expect(await screen.findByText('先校对，再翻译')).toBeTruthy();
});
