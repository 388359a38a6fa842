import { ArrowRight, Headset } from 'lucide-react';
import { Link } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './CloudFdeEntry.css';

/** The way to the cloud FDE: a banner of the markets, or, for who has not talked to it yet, one more row of the conversation list. */
export function CloudFdeEntry({ banner = false }: { readonly banner?: boolean }) {
  const translate = useTranslate();
  const [name, summary] = [translate('云 FDE'), translate('帮你办事，带你用懂 AI')];
  return (
    <Link
      className={banner ? 'tv-callout' : 'tv-row fde-entry'}
      to="/cloud-fde"
      aria-label={`${name}, ${summary}`}
      data-track="features/cloud-fde/CloudFdeEntry.Link"
    >
      {banner ? (
        <>
          <Headset className="tv-icon is-large" aria-hidden />
          <strong>{name}</strong>
          <span>{translate('边办事，边教你用懂 AI')}</span>
          <b>
            {translate('挑选云 FDE')}
            <ArrowRight className="tv-icon is-small" aria-hidden />
          </b>
        </>
      ) : (
        <>
          <span className="tv-avatar is-large is-accent" aria-hidden>
            <Headset className="tv-icon is-large" />
          </span>
          <span className="tv-row-main">
            <strong className="tv-cut">{name}</strong>
            <small className="tv-cut">{summary}</small>
          </span>
        </>
      )}
    </Link>
  );
}
