import { useEffect, useRef, useState } from 'react';
import {
  type CapabilityCard,
  findCards,
  isHeldUpByPackage,
  standingFilters,
  withPackage,
} from '#web/features/capability-publish/capabilityCard.ts';
import { capabilityConversationApi } from '#web/features/capability-publish/capabilityConversationApi.ts';
import { MarketPager } from '#web/features/market/MarketPager.tsx';
import { MarketEmptyState, MarketSearchBar } from '#web/features/market/marketControls.tsx';
import { useLatestRead } from '#web/shared/async/latestRequest.ts';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { useRestoredView } from '#web/shared/navigation/useRestoredPage.ts';
import { subscribeRealtime } from '#web/shared/realtime/subscribeRealtime.ts';
import { useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CatalogFilterChips } from '#web/shared/ui/CatalogFilterChips.tsx';
import { CatalogPagination } from '#web/shared/ui/CatalogPagination.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { PageMessage } from '#web/shared/ui/PageMessage.tsx';
import { ProofDetails } from '#web/shared/ui/ProofDetails.tsx';
import { CapabilityTile } from './CapabilityTile.tsx';
import { createCardController } from './cardController.ts';
import './OwnCapabilities.css';

const pageSize = 20;

async function readCards(page: number) {
  const { list, total } = await capabilityConversationApi.getCapabilityMine({ pageNo: page, pageSize });
  const readPackageOf = ({ id }: CapabilityCard) => capabilityConversationApi.getServicePackage(id).catch(() => undefined);
  const cards = list.map(async (card) => (isHeldUpByPackage(card) ? withPackage(card, await readPackageOf(card)) : card));
  return { list: await Promise.all(cards), total, page };
}

/** The user's own capability cards. */
export function OwnCapabilities({ onPublish }: { readonly onPublish: () => void }) {
  const translate = useTranslate();
  const [{ page, words, standing }, seek] = useRestoredView({ page: 1, words: '', standing: 'all' });
  const { data, isReading, error, refresh } = useLatestRead(() => readCards(page), [page], { fallback: '能力列表读取失败', keepOld: true });
  const isShown = useIsMounted();
  const toolbar = useRef<HTMLDivElement>(null);
  const openPage = (pageNo: number) => {
    seek({ page: pageNo });
    toolbar.current?.scrollIntoView({ block: 'nearest' });
  };
  const [controller] = useState(() => createCardController(refresh, () => isShown.current));
  const { busy, outcome } = useController(controller);
  useAutoRefresh(refresh, () => !isReading && !busy);
  useEffect(() => subscribeRealtime(({ type }) => type === 'publish.review_changed' && refresh()), [refresh]);

  // What was seen of this page stays, though it cannot be read again.
  const isSeen = data !== undefined && (!error || data.page === page);
  const cards = findCards(isSeen ? data.list : [], words, standing);
  const total = data?.total ?? 0;
  const pageCount = Math.max(1, Math.ceil(total / pageSize));
  // So it is while the page reads again by itself: whoever presses something just then must find it.
  const isRead = data?.page === page && !error;
  const isSearching = words.trim() !== '' || standing !== 'all';
  // The last card of the last page is gone.
  const isBeyondEnd = isRead && page > pageCount;
  useEffect(() => {
    if (isBeyondEnd) seek({ page: pageCount });
  });

  return (
    <>
      <div ref={toolbar} className="tv-toolbar">
        <MarketSearchBar
          draft={words}
          onDraft={(draft) => seek({ words: draft })}
          onSearch={() => undefined}
          onClear={() => seek({ words: '' })}
          placeholder="在本页搜索能力名称或描述"
        />
      </div>
      <CatalogFilterChips label="状态" options={standingFilters} selected={standing} onPick={(picked) => seek({ standing: picked })} />
      {outcome && <FocusedNotice tone={outcome.isError ? 'error' : 'success'} text={outcome.text} />}
      {isReading && !data && <LoadingSkeleton text="正在读取能力" />}
      {error && (
        <PageMessage
          error
          title="能力读取失败"
          detail={error}
          action={<CommandButton text="重新读取" track="pages/CapabilitiesPage.reload" onPress={refresh} />}
        />
      )}
      {isRead && cards.length === 0 && (
        <NothingToShow isSearching={isSearching} onShowAll={() => seek({ words: '', standing: 'all' })} onPublish={onPublish} />
      )}
      {cards.length > 0 && (
        <div className="tv-grid" aria-busy={isReading}>
          {cards.map((card, place) => (
            <CapabilityTile
              key={card.id || place}
              card={card}
              busy={busy}
              onOpen={() => void controller.openCard(card.id)}
              onManage={(act) => void controller.manage(act, card)}
            />
          ))}
        </div>
      )}
      {isRead && total > 0 && pageCount === 1 && <CatalogPagination page={1} totalPages={1} total={total} onChange={openPage} />}
      <p className="tv-hint">{translate('能力卡及其服务条款通过人工审核后开放预约。')}</p>
      <ProofDetails items={cards.map(({ id, name }) => ({ label: `能力卡 #${id}`, value: name }))} track="pages/CapabilitiesPage.proof" />
      {pageCount > 1 && <MarketPager page={page} total={total} pageSize={pageSize} hidden={error !== ''} onChange={openPage} />}
    </>
  );
}

interface NothingToShowProps {
  readonly isSearching: boolean;
  readonly onShowAll: () => void;
  readonly onPublish: () => void;
}

const NothingToShow = ({ isSearching, onShowAll, onPublish }: NothingToShowProps) =>
  isSearching ? (
    <MarketEmptyState title="没有匹配能力" description="试试放宽性质、认证、价格或搜索关键词。" resetLabel="查看全部" onReset={onShowAll} />
  ) : (
    <MarketEmptyState
      title="当前账号还没有能力卡"
      description="空态来自真实接口，不自动展示待审核能力。"
      resetLabel="发布能力卡"
      onReset={onPublish}
    />
  );
