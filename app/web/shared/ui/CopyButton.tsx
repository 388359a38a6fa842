import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { copyText } from './copyText.ts';

interface CopyButtonProps {
  readonly text: string;
  readonly label: string;
  readonly track: string;
}

/** Puts what stands beside it into the clipboard, and says for a moment whether it is there. */
export function CopyButton({ text, label, track }: CopyButtonProps) {
  const translate = useTranslate();
  const [outcome, setOutcome] = useState('');
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(() => setOutcome(''), 1600);
    return () => clearTimeout(timer);
  }, [outcome]);
  const copy = async () => setOutcome((await copyText(text)) ? '已复制' : '未能复制，请选中后复制');
  const Icon = outcome === '已复制' ? Check : Copy;
  return (
    <>
      <button className="tv-button is-quiet is-small" type="button" data-track={track} onClick={copy}>
        <Icon className="tv-icon" aria-hidden />
        {translate(outcome || label)}
      </button>
      <span className="tv-hidden-text" role="status">
        {translate(outcome)}
      </span>
    </>
  );
}
