import { useEffect, useEffectEvent, useState } from 'react';
import { agreementApi } from '#web/features/agreement/agreementApi.ts';
import { agreementTextToPlain } from '#web/features/agreement/agreementText.ts';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './sharing.css';

const agencySharingAgreementType = 'region-agent-sharing';

interface ConsentDocumentProps {
  /** The version that the user would agree to. */
  readonly version: string;
  /** There is a newer one. */
  readonly onOutdated: () => unknown;
}

/** The whole text of the consent, read when it is first opened. */
export function ConsentDocument({ version, onOutdated }: ConsentDocumentProps) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  const [isWanted, setWanted] = useState(false);
  const {
    data: agreement,
    isReading,
    error,
    refresh,
  } = useLatestRead(
    async (signal) => (isWanted ? agreementApi.latest(agencySharingAgreementType, { signal }) : undefined),
    [isWanted, version],
    { fallback: '全文读取失败，请稍后重试。' },
  );
  // Nobody should agree to one version after reading another.
  const compare = useEffectEvent((read: string) => void (read && version && read !== version && onOutdated()));
  useEffect(() => compare(agreement?.version ?? ''), [agreement]);

  const toggle = () => {
    if (!isOpen && error) refresh();
    setWanted(true);
    setOpen(!isOpen);
  };
  const text = isReading
    ? '正在加载全文'
    : error
      ? '全文读取失败，请稍后重试。'
      : agreementTextToPlain(agreement?.content ?? '') || '暂无正文。';
  return (
    <>
      <div className="tv-buttons">
        <button
          className="tv-button is-link"
          type="button"
          aria-expanded={isOpen}
          data-track="pages/AgencySharingPage.toggleFull"
          onClick={toggle}
        >
          {translate(isOpen ? '收起授权书全文' : '查看授权书全文')}
        </button>
      </div>
      {isOpen && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard.
        <section className="tv-well consent-document" aria-label={translate('授权书全文')} tabIndex={0}>
          {translate(text)}
        </section>
      )}
    </>
  );
}
