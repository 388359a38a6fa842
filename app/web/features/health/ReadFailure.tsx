import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import type { HealthRead } from './useHealthRead.ts';

interface ReadFailureProps {
  readonly read: Pick<HealthRead<unknown>, 'error' | 'readAt'> & { readonly refresh: () => unknown };
  readonly track: string;
}

/** Why something could not be read, and how old that is which is shown in its place. */
export function ReadFailure({ read: { error, readAt, refresh }, track }: ReadFailureProps) {
  const translate = useTranslate();
  const age = readAt && `${translate('以下内容读取于')} ${timeText(readAt)}`;
  return (
    <Notice tone={age ? 'warning' : 'error'} title={age || undefined} text={translate(error)}>
      {/* It works while it is read again by itself, as `RefreshButton` does. */}
      <CommandButton look="is-small" text="重新读取" track={track} onPress={refresh} />
    </Notice>
  );
}
