import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';

interface UnreadDraftProps {
  /** Why it could not be read; empty while it is being read. */
  readonly error: string;
  readonly track: string;
  readonly onRead: () => unknown;
}

/** Stands in the place of a draft until the service has told of it: empty fields would look as if the text were gone. */
export function UnreadDraft({ error, track, onRead }: UnreadDraftProps) {
  const translate = useTranslate();
  if (!error) return <LoadingSkeleton variant="detail" text="正在读取发布进度…" />;
  return (
    <PageMessage
      error
      title="暂时读不到你的草稿"
      detail={`${translate(error)}${/[。！？]$/.test(error) ? '' : '。'}${translate('已写的内容没有丢失，读取后可以继续。')}`}
      action={<CommandButton text="重新读取" track={track} onPress={onRead} />}
    />
  );
}
