import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { json, serve } from '#web/testService.ts';
import { LearningView } from './LearningView.tsx';

test('a collection that could not be read can be read again', async () => {
  serve((_call, count) =>
    json(count === 1 ? { code: 500, msg: '服务繁忙' } : { code: 0, data: { list: [{ id: 1, content: '先问给谁看' }] } }),
  );
  render(<LearningView />);
  await screen.findByText('服务繁忙');
  await userEvent.click(screen.getByRole('button', { name: '重新读取' }));
  await screen.findByText('先问给谁看');
  expect(screen.queryByRole('alert')).toBeNull();
});
