import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { toMessageSyncPage } from '#web/features/messaging/chatMessages.ts';
import { MessageList } from '#web/features/messaging/messageList.ts';
import { Arrivals } from './Arrivals.tsx';

const [viewer, other] = ['7', '8'];

/** The messages from one position to another, the third of each ten the viewer's own. */
function messagesFrom(first: number, last: number): MessageList {
  const list = Array.from({ length: last - first + 1 }, (_, index) => first + index).map((seq) => ({
    messageId: seq,
    seq,
    senderUserId: seq % 10 === 3 ? viewer : other,
    senderNickname: '陈屿',
    content: `第 ${seq} 句`,
  }));
  return MessageList.empty.exchange([], toMessageSyncPage({ list }, viewer).messages);
}

test('only what others write from now on is read out, and nothing twice', () => {
  const { container, rerender } = render(<Arrivals messages={messagesFrom(40, 50)} loading={false} />);
  const heard = (messages: MessageList, loading = false) => {
    rerender(<Arrivals messages={messages} loading={loading} />);
    return Array.from(container.querySelectorAll('p'), ({ textContent }) => textContent);
  };
  // The reading with which a conversation opens.
  expect(heard(messagesFrom(40, 50), true)).toEqual([]);
  expect(heard(messagesFrom(40, 60))).toEqual([]);

  expect(heard(messagesFrom(40, 61))).toEqual(['陈屿：第 61 句']);
  expect(heard(messagesFrom(1, 61))).toEqual(['陈屿：第 61 句']);
  expect(heard(messagesFrom(1, 64))).toEqual(['陈屿：第 62 句', '陈屿：第 64 句']);
  // The last one was deleted: what moves up in its place is known.
  expect(heard(messagesFrom(1, 63))).toEqual([]);
  expect(heard(messagesFrom(1, 200))).toHaveLength(5);
});
