import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { ProofDetails } from './ProofDetails.tsx';

test('what proves a record is folded, and copied as a whole', async () => {
  const user = userEvent.setup();
  const items = [
    { label: '退款单号', value: 'R-1' },
    { label: '请求键', value: '' },
    { label: '凭证哈希', value: 'ab12' },
  ];
  const { rerender } = render(<ProofDetails items={items} track="test" />);
  await user.click(screen.getByText('凭证信息'));
  expect(screen.queryByText('请求键')).toBeNull();
  await user.click(screen.getByRole('button', { name: '复制凭证信息' }));
  await screen.findByRole('button', { name: '已复制' });
  expect(await navigator.clipboard.readText()).toBe('退款单号：R-1\n凭证哈希：ab12');

  rerender(<ProofDetails items={[]} track="test" />);
  expect(screen.queryByText('凭证信息')).toBeNull();
});
