import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { focusWhenIdle } from '#web/shared/ui/focusWhenIdle.ts';

const unconfirmed = '上次操作回执未确认。';

interface OpenWriteNoticeProps {
  /** Why nobody knows the outcome; empty once the page was opened again. */
  readonly reason: string;
  readonly isBusy: boolean;
  readonly track: string;
  /** Reads the records again, and asks the user what they show. */
  readonly onCheck: () => Promise<unknown>;
}

/** Says why nothing can be changed before the outcome of the last write is known. */
export function OpenWriteNotice({ reason, isBusy, track, onCheck }: OpenWriteNoticeProps) {
  const translate = useTranslate();
  return (
    <FocusedNotice tone="warning" title={reason && translate(unconfirmed)} text={translate(reason || unconfirmed)}>
      <button
        className="tv-button is-small"
        type="button"
        disabled={isBusy}
        data-track={`${track}.acknowledgeUnknown`}
        onClick={async ({ currentTarget }) => {
          await onCheck();
          // It lost the focus while the records were read.
          focusWhenIdle(currentTarget);
        }}
      >
        {translate('刷新核对后开始新操作')}
      </button>
    </FocusedNotice>
  );
}
