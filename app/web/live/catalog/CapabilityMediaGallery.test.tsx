import { fireEvent, render, screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CapabilityMediaGallery } from './CapabilityMediaGallery.tsx';
import { liveCatalog } from './liveCatalog.ts';

const pictures = Array.from({ length: 12 }, (_, at) => ({ url: `https://cdn.test/${at + 1}.png`, name: `图${at + 1}` }));
const clip = { url: 'https://cdn.test/clip.mp4', name: '样片' };
const manual = { url: 'https://cdn.test/manual.pdf', name: '手册' };

function show(files: readonly object[], limit?: number) {
  const onCard = vi.fn();
  render(
    // biome-ignore lint/a11y: stands for the card around the gallery.
    <div onClick={onCard}>
      <CapabilityMediaGallery media={liveCatalog.media(files)} limit={limit} />
    </div>,
  );
  return onCard;
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const heading = () => within(screen.getByRole('dialog')).getByRole('heading').textContent;

test('the viewer goes on behind the last tile, and round', () => {
  const onCard = show([...pictures, manual], 9);
  expect(within(screen.getByRole('group', { name: '案例与能力照片' })).getAllByRole('button')).toHaveLength(9);
  expect(screen.getByText('共 12 个图片与视频，更多到详情查看')).toBeTruthy();

  press('查看大图：图9');
  expect(heading()).toBe('图9（9/12）');
  press('下一张');
  expect(heading()).toBe('图10（10/12）');
  for (let moves = 0; moves < 3; moves += 1) fireEvent.keyDown(document.body, { key: 'ArrowRight' });
  expect(heading()).toBe('图1（1/12）');
  press('上一张');
  expect(heading()).toBe('图12（12/12）');

  press('关闭大图');
  expect([screen.queryByRole('dialog'), onCard.mock.calls]).toEqual([null, []]);
});

test('a single video has no neighbours, and its player keeps the arrow keys', () => {
  show([clip, manual]);
  press('播放视频：样片');
  expect(screen.getByRole('dialog', { name: '视频预览' })).toBeTruthy();
  expect(screen.queryByRole('button', { name: '下一张' })).toBeNull();
  expect(fireEvent.keyDown(screen.getByLabelText('样片'), { key: 'ArrowRight' })).toBe(true);
});

test('documents alone stand in their folding list', () => {
  show([manual], 9);
  expect(screen.queryByRole('group', { name: '案例与能力照片' })).toBeNull();
  expect(screen.getByText('附件（1）')).toBeTruthy();
  const { href, target, rel, title } = screen.getByRole<HTMLAnchorElement>('link', { hidden: true });
  expect([href, target, rel, title]).toEqual([manual.url, '_blank', 'noopener noreferrer', '手册']);
});

test('a file that fails can be loaded again', () => {
  show(pictures.slice(0, 2));
  fireEvent.error(screen.getByAltText('图1'));
  expect(screen.getByRole('button', { name: '查看大图：图1' }).textContent).toBe('图片加载失败，点击重试');

  press('查看大图：图1');
  const dialog = within(screen.getByRole('dialog'));
  fireEvent.error(dialog.getByAltText('图1'));
  press('加载失败，点击重试');
  fireEvent.error(dialog.getByAltText('图1'));
  press('下一张');
  expect(dialog.getByAltText('图2')).toBeTruthy();
});

test('a poster may be one of the pictures of the app', () => {
  show([{ ...clip, poster: 'clip-cover.png' }]);
  expect(screen.getByAltText('样片').getAttribute('src')).toBe('/assets/design/clip-cover.png');
});
