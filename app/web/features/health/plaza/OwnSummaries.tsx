import type { ReactNode } from 'react';
import { HealthNothing } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useSummaryPages } from './summaryPages.ts';
import { MoreSummaries, type SummaryListProps } from './summaryParts.tsx';

interface OwnSummariesProps extends SummaryListProps {
  readonly isBusy: boolean;
  readonly onRevoke: (id: BusinessId) => void;
  /** What became of that. */
  readonly children: ReactNode;
}

/** What the user has made public, and the way to take it back. */
export function OwnSummaries({ first, isReading, isOutdated, isBusy, onRevoke, children }: OwnSummariesProps) {
  const translate = useTranslate();
  const pages = useSummaryPages(first, healthApi.myPlazaSummaries);
  return (
    <section className="tv-panel">
      <header className="tv-panel-head">
        <h2>{translate('我的公开记录')}</h2>
        <p>{translate('撤回后立即从公开动态移除。')}</p>
      </header>
      {children}
      {pages.rows.length === 0 ? (
        !isOutdated && <HealthNothing title="暂无公开记录" text="身份信息和健康原始数据始终留在广场之外。" />
      ) : (
        <ul className="tv-rows">
          {pages.rows.map(({ summaryId, publishedAt, title, publishStatus }) => (
            <li key={summaryId} className="tv-row">
              <div className="tv-row-main">
                <strong>{title}</strong>
                <small>{timeText(publishedAt, translate('刚刚'))}</small>
              </div>
              <div className="tv-row-end">
                {summaryId && publishStatus === 'published' ? (
                  <button
                    className="tv-button is-small is-danger"
                    type="button"
                    aria-label={`${translate('撤回')}：${title}`}
                    disabled={isBusy || isOutdated}
                    data-track="pages/HealthPlazaPage.revoke"
                    onClick={() => onRevoke(summaryId)}
                  >
                    {translate('撤回')}
                  </button>
                ) : (
                  translate('已撤回')
                )}
              </div>
            </li>
          ))}
        </ul>
      )}
      <MoreSummaries pages={pages} isReading={isReading} text="加载更多我的摘要" track="more.2" />
    </section>
  );
}
