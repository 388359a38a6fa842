import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { serve } from '#web/testService.ts';
import { ImageAttachmentPreview } from './ImageAttachmentPreview.tsx';

beforeEach(() => {
  URL.createObjectURL = vi.fn(() => 'blob:picture');
  URL.revokeObjectURL = vi.fn();
});

test('an uploaded image is fetched, again if need be, and opens large', async () => {
  const calls = serve((_call, count) => new Response('x', { status: count === 1 ? 500 : 200 }));
  render(<ImageAttachmentPreview attachmentId="5" />);
  expect(screen.getByRole('status').textContent).toBe('加载图片…');
  fireEvent.click(await screen.findByRole('button', { name: '图片预览加载失败，重试' }));
  fireEvent.click(await screen.findByRole('button', { name: '查看图片大图' }));
  expect(calls.map(({ path }) => path)).toEqual(Array(2).fill('/app-api/vizid/app/file/im/attachment/5/download'));

  const dialog = screen.getByRole('dialog', { name: '图片预览' });
  const close = screen.getByRole('button', { name: '关闭图片预览' });
  expect(document.activeElement).toBe(close);
  fireEvent.mouseDown(screen.getByRole('img', { name: '图片大图' }));
  expect(dialog.isConnected).toBe(true);
  fireEvent.click(close);
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a file still at hand is shown without asking the service', async () => {
  const calls = serve(() => new Response('x'));
  render(<ImageAttachmentPreview attachmentId="5" localFile={new File(['x'], 'a.png')} />);
  expect(screen.getByRole('img', { name: '待发送或私密消息中的图片' }).getAttribute('src')).toBe('blob:picture');
  expect(calls).toEqual([]);
});
