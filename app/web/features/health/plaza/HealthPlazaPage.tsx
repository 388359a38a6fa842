import { useState } from 'react';
import { HealthBoundaryNotice, HealthHeading, HealthNothing } from '#web/features/health/HealthUi.tsx';
import { healthApi } from '#web/features/health/healthApi.ts';
import type { PlazaOverview } from '#web/features/health/healthRecords.ts';
import { type HealthWrite, useHealthSlot } from '#web/features/health/healthSupport.ts';
import { ReadFailure } from '#web/features/health/ReadFailure.tsx';
import { useHealthRead } from '#web/features/health/useHealthRead.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { businessDialog } from '#web/shared/feedback/businessDialog.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { Figures } from '#web/shared/ui/Figures.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { Panel } from '#web/shared/ui/Panel.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { OwnSummaries } from './OwnSummaries.tsx';
import { PlazaForm } from './PlazaForm.tsx';
import { newPublication, revokeSummary, sendPublication, unrevoked } from './plazaPublishing.ts';
import { SummaryFeed } from './SummaryFeed.tsx';

const track = 'pages/HealthPlazaPage';

async function readPlaza() {
  const [overview, feed, own] = await Promise.all([healthApi.plazaOverview(), healthApi.plazaFeed(), healthApi.myPlazaSummaries()]);
  return { overview, feed, own };
}

/** Short texts about a good day, which the service writes and nobody can be known by. */
export default function HealthPlazaPage() {
  const translate = useTranslate();
  const read = useHealthRead(readPlaza, '健康广场加载失败', 'plaza');
  const { data, isReading, isOutdated, refresh, readAgain } = read;
  const writes = useHealthSlot('plaza');
  const { busy: isBusy, held, isLocked, isOpen } = writes;
  const [isAgreed, setAgreed] = useState(false);
  const [revoked, setRevoked] = useState<BusinessId | ''>('');

  /** One whose outcome is open goes out again as it was: the service knows it by its key. */
  async function publish(publication: HealthWrite) {
    setRevoked('');
    const isDone = await writes.guardedSlotWrite(publication, () => sendPublication(publication), '发布回执未确认，请核对原发布结果');
    if (isDone) setAgreed(false);
  }
  /** Who has changed their mind must not have to publish it to find out whether it is public. */
  async function letGo() {
    setRevoked('');
    await writes.acknowledgeSlot(refresh, '放弃后不会再送出这条摘要。如果它已经公开，会列在“我的公开记录”里，可以在那里撤回。确认放弃？');
  }
  async function revoke(id: BusinessId) {
    if (!(await businessDialog.confirm('撤回后立即从公开动态移除，不能恢复。确认撤回？', '撤回公开摘要'))) return;
    setRevoked(id);
    await writes.provenWrite(() => revokeSummary(id, async () => (await readAgain()).own), unrevoked);
  }

  const outcome = (
    <>
      <FocusedNotice tone="error" text={translate(writes.error)} />
      <FocusedNotice tone="success" text={translate(writes.notice)} />
    </>
  );
  return (
    <div className="tv-stack">
      <HealthHeading eyebrow="ANONYMOUS HEALTH PLAZA" description="只展示由用户主动选择并确认发布的匿名模板摘要。" visibility="public">
        <RefreshButton isReading={isReading} track={`${track}.load`} onPress={refresh} />
      </HealthHeading>
      {!writes.error && <ReadFailure read={read} track={`${track}.load.2`} />}
      {!revoked && outcome}
      <Notice
        tone="warning"
        title={translate('上次发布回执未确认。')}
        text={isOpen ? translate('核对会再送出同一条摘要：已公开的不会重复，没有送达的这时才会公开。') : ''}
      >
        <div className="tv-buttons">
          <CommandButton
            look="is-small"
            text="核对上次发布结果"
            disabled={isBusy}
            track={`${track}.publish`}
            onPress={() => held && publish(held)}
          />
          <CommandButton look="is-small" text="放弃这次发布" disabled={isBusy || isReading} track={`${track}.discard`} onPress={letGo} />
        </div>
      </Notice>
      <div className="tv-panels">
        <section className="tv-panel">
          <header className="tv-panel-head">
            <h2>{translate('分享进展，不分享原始健康数据')}</h2>
            <span className="tv-tag">{translate('服务端模板白名单')}</span>
            <p>{translate('设备数据不会自动公开，自评、报告、打卡备注和联系人也不会被带入广场。')}</p>
          </header>
        </section>
        <Figures look="tv-panel" label="健康广场真实统计" items={figuresOf(isOutdated ? undefined : data?.overview)} />
      </div>
      <div className="tv-columns">
        <div className="tv-panels">
          {data ? (
            <>
              <PlazaForm
                templates={data.overview.templates}
                open={held}
                isAgreed={isAgreed}
                isLocked={isLocked}
                isPublishing={isBusy && !revoked}
                isReading={isReading}
                onAgree={setAgreed}
                onPublish={(choice) => publish(newPublication(choice))}
              />
              <SummaryFeed first={data.feed} isReading={isReading} isOutdated={isOutdated} />
            </>
          ) : (
            <section className="tv-panel">
              {isReading ? (
                <LoadingSkeleton variant="detail" text="正在读取健康广场" />
              ) : (
                <HealthNothing title="还没有读到广场内容" text="读取成功后，这里会显示可发布的模板和匿名动态。" />
              )}
            </section>
          )}
        </div>
        <aside className="tv-panels tv-side">
          {data && (
            <OwnSummaries first={data.own} isReading={isReading} isOutdated={isOutdated} isBusy={isBusy} onRevoke={revoke}>
              {revoked && outcome}
            </OwnSummaries>
          )}
          <Challenges notAvailable={data?.overview.notAvailable ?? []} />
          <section className="tv-panel">
            <p className="tv-hint">
              <strong>{translate('隐私边界已由后端执行')}</strong>
              <br />
              {translate('发布接口只接受模板编号、语气、幂等键和明确同意；公开接口不返回用户 ID，也不查询个人健康原始表。')}
            </p>
          </section>
          <HealthBoundaryNotice />
        </aside>
      </div>
    </div>
  );
}

function figuresOf(overview: PlazaOverview | undefined) {
  return [
    { label: '已公开摘要', value: overview?.publishedSummaryCount ?? '—' },
    { label: '今日新增', value: overview?.todaySummaryCount ?? '—' },
    { label: '匿名参与者', value: overview?.anonymousParticipantCount ?? '—' },
    { label: '我的公开', value: overview?.myPublishedCount ?? '—' },
  ];
}

function Challenges({ notAvailable }: Pick<PlazaOverview, 'notAvailable'>) {
  const translate = useTranslate();
  return (
    <Panel title="挑战与坚持榜">
      <p className="tv-hint">{translate('待建立独立的自愿参与、退出和匿名统计规则后开放。本页面不从设备步数或打卡记录推导榜单。')}</p>
      {notAvailable.length > 0 && (
        <div className="tv-buttons">
          {notAvailable.map((name) => (
            <span key={name} className="tv-tag">
              {translate(name)}
            </span>
          ))}
        </div>
      )}
    </Panel>
  );
}
