import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';

interface OrderFaultProps {
  readonly text: string;
  /** What was pressed stands elsewhere on the page. */
  readonly isFollowed?: boolean;
}

/** What went wrong, beside what the user tried. Empty for nothing. */
export function OrderFault({ text, isFollowed }: OrderFaultProps) {
  const translate = useTranslate();
  const Told = isFollowed ? FocusedNotice : Notice;
  return <Told tone="error" text={text && `${translate(text)}${translate('；请核对最新状态后重试，填写内容已保留。')}`} />;
}
