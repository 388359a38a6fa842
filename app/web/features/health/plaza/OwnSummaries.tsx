import type { ReactNode } from 'react';
import { HealthNothing } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { timeText } from '#web/shared/format/serviceTime.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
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
    <Panel title="我的公开记录" text="撤回后立即从公开动态移除。">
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
                  <CommandButton
                    look="is-small is-danger"
                    text="撤回"
                    subject={title}
                    disabled={isBusy || isOutdated}
                    track="pages/HealthPlazaPage.revoke"
                    onPress={() => onRevoke(summaryId)}
                  />
                ) : (
                  translate('已撤回')
                )}
              </div>
            </li>
          ))}
        </ul>
      )}
      <MoreSummaries pages={pages} isReading={isReading} text="加载更多我的摘要" track="more.2" />
    </Panel>
  );
}
