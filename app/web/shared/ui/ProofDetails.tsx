import { ChevronDown } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CopyButton } from './CopyButton.tsx';
import { type Fact, Facts } from './Facts.tsx';

interface ProofDetailsProps {
  /** Those without a value are left out. */
  readonly items: readonly Fact[];
  readonly track: string;
}

/** Long ids, digests and request ids: folded, because nobody reads them, and whole, because somebody may have to quote them. */
export function ProofDetails({ items, track }: ProofDetailsProps) {
  const translate = useTranslate();
  const known = items.filter(({ value }) => value);
  if (known.length === 0) return null;
  const text = known.map(({ label, value }) => `${translate(label)}：${value}`).join('\n');
  return (
    <details className="tv-more">
      <summary data-track={`${track}.open`}>
        <span>{translate('凭证信息')}</span>
        <ChevronDown className="tv-icon is-small" aria-hidden />
      </summary>
      <Facts look="is-rows" items={known} />
      <CopyButton text={text} label="复制凭证信息" track={`${track}.copy`} />
    </details>
  );
}
