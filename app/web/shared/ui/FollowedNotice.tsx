import type { ComponentProps } from 'react';
import { Notice } from './Notice.tsx';
import { useFocusOnceShown } from './useFocusOnceShown.ts';

type FollowedNoticeProps = ComponentProps<typeof Notice>;

/** What became of a command whose button stands far below, or is gone: each new text takes the focus, and brings the page along. */
export const FollowedNotice = (notice: FollowedNoticeProps) => notice.text && <NewNotice key={notice.text} {...notice} />;

const NewNotice = (notice: FollowedNoticeProps) => (
  <div ref={useFocusOnceShown<HTMLDivElement>()} tabIndex={-1}>
    <Notice {...notice} />
  </div>
);
