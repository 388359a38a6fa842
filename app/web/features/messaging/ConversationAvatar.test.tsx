/*
 * Follows the avatar down its fallbacks by breaking each picture in turn, on one mounted component
 * whose properties change.
 */
import { fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ConversationAvatar } from './ConversationAvatar.tsx';

/**
 * The address carries the user's id, so the expected pictures tell which members were chosen.
 */
const member = (userId: string) => ({ userId, role: 'member', nickname: '', avatarUrl: `/${userId}.png`, muteUntil: '' });
const members = ['1', '2', '3', '4', '5'].map(member);

test('a conversation shows its picture, else those of its members, else a sign', () => {
  const { container, rerender } = render(<ConversationAvatar title="群" kind="group" image="/group.png" members={members} />);
  const pictures = () => [...container.querySelectorAll('img')].map((image) => image.getAttribute('src'));
  // The test environment loads no pictures, so their failure is fired by hand.
  const breakAll = () => {
    for (const image of container.querySelectorAll('img')) fireEvent.error(image);
  };
  expect(pictures()).toEqual(['/group.png']);
  breakAll();
  // Five members have a picture, but at most three are drawn.
  expect(pictures()).toEqual(['/1.png', '/2.png', '/3.png']);

  // The viewer is member 1, so the picture is that of member 2.
  rerender(<ConversationAvatar title="陈屿" kind="direct" members={members} viewerUserId="1" />);
  expect(pictures()).toEqual(['/2.png']);
  breakAll();
  expect([pictures(), container.querySelector('svg')]).toEqual([[], expect.anything()]);

  // Without a kind there is no icon, and the first letter is found behind the leading space.
  rerender(<ConversationAvatar title=" 周以宁" />);
  expect(container.textContent).toBe('周');
});
