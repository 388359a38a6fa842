import type { ComponentProps } from 'react';
import type { ToldOutcome } from '#web/shared/commands/recordController.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Notice } from './Notice.tsx';
import { useFocusOnceShown } from './useFocusOnceShown.ts';

type FollowedNoticeProps = ComponentProps<typeof Notice>;

interface OutcomeNoticeProps {
  readonly outcome: ToldOutcome | undefined;
  /** The titles for a success and for a failure. */
  readonly titles?: { readonly done: string; readonly undone: string };
}

/** The outcome of a command whose button stands far below, or is gone. Each new text takes the focus, so that the page scrolls to it. */
export const FocusedNotice = (notice: FollowedNoticeProps) => notice.text && <NewNotice key={notice.text} {...notice} />;

const NewNotice = (notice: FollowedNoticeProps) => (
  <div ref={useFocusOnceShown<HTMLDivElement>()} tabIndex={-1}>
    <Notice {...notice} />
  </div>
);

/** The outcome of the last command of a record controller. */
export function OutcomeNotice({ outcome, titles }: OutcomeNoticeProps) {
  const translate = useTranslate();
  if (!outcome) return null;
  const { text, isError } = outcome;
  const title = titles && translate(isError ? titles.undone : titles.done);
  return <FocusedNotice tone={isError ? 'error' : 'success'} title={title} text={translate(text)} />;
}
