import { HealthNothing } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { useSummaryPages } from './summaryPages.ts';
import { MoreSummaries, type SummaryListProps } from './summaryParts.tsx';

/** What people have made public, the newest first. */
export function SummaryFeed({ first, isReading, isOutdated }: SummaryListProps) {
  const translate = useTranslate();
  const pages = useSummaryPages(first, healthApi.plazaFeed);
  return (
    <Panel title="匿名健康动态" text="所有内容均由用户主动公开。">
      {pages.rows.length === 0 ? (
        !isOutdated && <HealthNothing title="还没有公开摘要" text="广场不会用自评或设备数据自动填充内容。" />
      ) : (
        <ul className="tv-rows">
          {pages.rows.map(({ summaryId, anonymousAlias, publishedAt, title, summary }) => (
            <li key={summaryId} className="tv-post">
              <span className="tv-avatar" aria-hidden>
                {(anonymousAlias || '匿').slice(0, 1)}
              </span>
              <header>
                <strong>{anonymousAlias || translate('匿名伙伴')}</strong>
                <small>{timeText(publishedAt, translate('刚刚'))}</small>
              </header>
              <div className="tv-prose">
                <p>
                  <strong>{title}</strong>
                  <br />
                  {summary}
                </p>
              </div>
              <footer className="tv-hint">{translate('身份轮换匿名 · 仅模板摘要')}</footer>
            </li>
          ))}
        </ul>
      )}
      <MoreSummaries pages={pages} isReading={isReading} text="加载更多公开摘要" track="more" />
    </Panel>
  );
}
