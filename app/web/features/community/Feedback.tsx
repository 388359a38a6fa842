import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import type { CommunityActionState } from './communityActions.ts';

/** What became of the last action, beside the place where it was pressed for. */
export function Feedback({ feedback }: Pick<CommunityActionState, 'feedback'>) {
  const translate = useTranslate();
  if (!feedback) return null;
  const { text, isError } = feedback;
  return (
    <p className={isError ? 'tv-error' : 'tv-hint'} role={isError ? 'alert' : 'status'}>
      {translate(text)}
    </p>
  );
}
