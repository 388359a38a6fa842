import type { LatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { track } from './labels.ts';

/** Says in a dialog that its content is on its way, or why it did not come. */
export function ReadState({ of: { isReading, error, refresh } }: { readonly of: LatestRead<unknown> }) {
  const translate = useTranslate();
  if (isReading) return <LoadingSkeleton variant="rows" count={3} text="正在读取…" />;
  return (
    <Notice tone="error" text={translate(error)}>
      <CommandButton look="is-small" text="重试" track={`${track}.openPicker.3`} onPress={refresh} />
    </Notice>
  );
}
