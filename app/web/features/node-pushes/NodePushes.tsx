import { type ReactNode, useEffect, useState } from 'react';
import type { Page } from '#web/shared/api/answerReaders.ts';
import { useOnceOnline } from '#web/shared/async/useOnceOnline.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { FocusedNotice } from '#web/shared/ui/FocusedNotice.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';
import { RefreshButton } from '#web/shared/ui/RefreshButton.tsx';
import { StepPager } from '#web/shared/ui/StepPager.tsx';
import type { NodePush } from './nodePushApi.ts';
import { PushCard } from './PushCard.tsx';
import { createPushController, handledPerPage, mostPending, type PushController } from './pushController.ts';
import './nodePushes.css';

/** Task nodes that match the user's capabilities, to accept or to reject. `embedded`: without a head of its own. */
export function NodePushes({ embedded = false }: { readonly embedded?: boolean }) {
  const translate = useTranslate();
  const [controller] = useState(createPushController);
  const { data, isReading, readError, error, notice, pageNo, busyIds } = useController(controller);
  useEffect(() => void controller.refresh(), [controller]);
  useOnceOnline(readError !== '', () => void controller.refresh());
  useAutoRefresh(controller.refresh, () => !isReading && busyIds.length === 0, toldByNotices);
  return (
    <div className="tv-stack">
      {!embedded && (
        <PageSubject
          eyebrow="能力匹配"
          text="系统按你的能力卡把任务节点推给你。接受即领取该节点，拒绝后节点回到任务池；节点被别人先领走或推送过期时，服务端会直接回绝，这里如实显示原因。"
        />
      )}
      <Notice tone="error" text={translate(readError)} />
      <FocusedNotice tone={error ? 'error' : 'success'} text={translate(error || notice)} />
      <PushSection
        controller={controller}
        title="待我处理"
        summary={data && `${data.pending.total} 条待处理（含已查看但未回复的）。`}
        pushes={data?.pending}
        texts={{
          none: '暂无待处理的节点推送',
          noneHint: '只有系统按能力卡匹配到合适节点时才会推送，这里不会有占位数据。',
        }}
        tool={<RefreshButton isReading={isReading} track="pages/NodePushesPage.load" onPress={controller.refresh} />}
      >
        {data && data.pending.total > mostPending && (
          <p className="tv-hint">{`待处理共 ${data.pending.total} 条，本页显示最近 ${mostPending} 条。`}</p>
        )}
      </PushSection>
      {/* Its place is known once it is known how much waits above it. */}
      {data && (
        <>
          <PushSection
            controller={controller}
            title="已处理"
            summary={`已接受、已拒绝、已忽略或已失效的推送，共 ${data.handled.total} 条。`}
            pushes={data.handled}
            texts={{ none: '还没有处理过的推送', noneHint: '接受、拒绝或已过期的推送会归档到这里。' }}
          >
            <StepPager
              track="pages/NodePushesPage.setHandledPage"
              pageNo={pageNo}
              pageCount={Math.ceil(data.handled.total / handledPerPage)}
              busy={isReading}
              onOpen={controller.openPage}
            />
          </PushSection>
          <p className="tv-hint">{translate('匹配状态以平台最新记录为准；接受前请核对任务要求与当前工作负荷。')}</p>
        </>
      )}
    </div>
  );
}

interface PushSectionProps {
  readonly controller: PushController;
  readonly title: string;
  readonly summary: string | undefined;
  /** Absent until they are read. */
  readonly pushes: Page<NodePush> | undefined;
  readonly texts: { readonly none: string; readonly noneHint: string };
  readonly tool?: ReactNode;
  /** Below the list. */
  readonly children: ReactNode;
}

function PushSection({ controller, title, summary, pushes, texts, tool, children }: PushSectionProps) {
  const translate = useTranslate();
  const { isReading } = useController(controller);
  return (
    <section className="tv-stack" aria-label={translate(title)}>
      <header className="tv-panel-head">
        <h2>{translate(title)}</h2>
        {summary && <p>{summary}</p>}
        {tool}
      </header>
      {!pushes && isReading && (
        <div className="pushes-awaited">
          <LoadingSkeleton count={2} />
        </div>
      )}
      {pushes?.list.length === 0 && (
        <div className="tv-empty">
          <p>{translate(texts.none)}</p>
          <small>{translate(texts.noneHint)}</small>
        </div>
      )}
      {pushes && pushes.list.length > 0 && (
        <ul className="tv-stack">
          {pushes.list.map((push) => (
            <PushCard key={push.id} controller={controller} push={push} />
          ))}
        </ul>
      )}
      {children}
    </section>
  );
}
