export const unreadChangedEvent = 'vizid:dodozu-web-notification-unread-changed';

/** Lets the bell of the page frame read its count again. */
export const announceUnreadChanged = (): void => {
  window.dispatchEvent(new Event(unreadChangedEvent));
};

export const noticeArrivedEvent = 'telvaro:notice-arrived';

/** Lets pages read again what the notice may tell of. */
export const announceNoticeArrived = (): void => {
  window.dispatchEvent(new Event(noticeArrivedEvent));
};
