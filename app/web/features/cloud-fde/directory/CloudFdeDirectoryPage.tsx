import { Headset } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { FdeTabs } from '#web/features/cloud-fde/workspace/FdeWorkspace.tsx';
import { useIsMounted } from '#web/shared/async/useIsMounted.ts';
import { useController } from '#web/shared/commands/controllerFrame.ts';
import { createRecordController, useRecordController } from '#web/shared/commands/recordController.ts';
import { conversationPath } from '#web/shared/navigation/conversationPath.ts';
import { toldByNotices, useAutoRefresh } from '#web/shared/realtime/useAutoRefresh.ts';
import { CatalogTabs } from '#web/shared/ui/CatalogTabs.tsx';
import { CommandButton } from '#web/shared/ui/CommandButton.tsx';
import { LoadingSkeleton } from '#web/shared/ui/loading/LoadingSkeleton.tsx';
import { Notice } from '#web/shared/ui/Notice.tsx';
import { SearchField } from '#web/shared/ui/SearchField.tsx';
import { ClientCard, ProjectCard, ProviderCard } from './DirectoryCards.tsx';
import { directoryApi, type FdeDirectory, type FdeProvider } from './directoryApi.ts';
import { type DirectoryView, directoryViewOf, directoryViews, matching } from './directoryViews.ts';

const track = 'features/cloud-fde/CloudFdeDirectoryPage';
const labels = Object.values(directoryViews).map(({ label }) => label);

/** Who offers the cloud FDE, and the people and projects that the user has with it. Each leads into a conversation. */
export function CloudFdeDirectoryPage() {
  const [query, setQuery] = useSearchParams();
  const view = directoryViewOf(query.get('view'));
  const [typed, setTyped] = useState('');
  const controller = useRecordController(() =>
    createRecordController({ read: directoryApi.getDirectory, fallback: '暂时无法读取，请重试' }),
  );
  const { data, readError, busy, outcome } = useController(controller);
  useAutoRefresh(controller.refresh, () => busy === '', toldByNotices);

  const show = (next: DirectoryView) => {
    setTyped('');
    // Opened once more, a tab is no further step for the back button.
    setQuery({ view: next }, { replace: next === view });
  };
  const { label, placeholder } = directoryViews[view];
  return (
    <div className="tv-stack">
      <FdeTabs view="home" />
      <div className="tv-toolbar">
        <CatalogTabs
          className="tv-segments"
          items={labels}
          value={label}
          label="云 FDE 市场与协作"
          track={`${track}.tab`}
          onChange={(chosen) => show(viewLabelled(chosen))}
        />
        <SearchField isField label="搜索云 FDE 或项目" hint={placeholder} value={typed} track={`${track}.search`} onChange={setTyped} />
        {data && <span className="tv-muted">{`${data[view].length} 项`}</span>}
      </div>
      <Notice tone="error" text={readError}>
        <CommandButton look="is-small" text="重试" track={`${track}.reload`} onPress={controller.refresh} />
      </Notice>
      <Notice tone="error" text={outcome?.text ?? ''} />
      {data && <Rows directory={data} view={view} typed={typed} controller={controller} onMarket={() => show('market')} />}
      {!data && !readError && <LoadingSkeleton text="正在读取…" />}
    </div>
  );
}

const viewLabelled = (label: string) =>
  directoryViewOf(Object.entries(directoryViews).find(([, texts]) => texts.label === label)?.[0] ?? null);

interface RowsProps {
  readonly directory: FdeDirectory;
  readonly view: DirectoryView;
  readonly typed: string;
  readonly controller: ReturnType<typeof createRecordController<FdeDirectory>>;
  readonly onMarket: () => void;
}

function Rows({ directory, view, typed, controller, onMarket }: RowsProps) {
  const choose = useProviderChoice(controller);
  const { busy } = useController(controller);
  const cards: Readonly<Record<DirectoryView, () => readonly ReactNode[]>> = {
    market: () =>
      matching(directory.market, typed).map((provider) => (
        <ProviderCard
          key={provider.userId}
          provider={provider}
          choice={{ isOpening: busy === provider.userId, isLocked: busy !== '', onChoose: () => void choose(provider) }}
        />
      )),
    mine: () => matching(directory.mine, typed).map((provider) => <ProviderCard key={provider.conversationId} provider={provider} />),
    projects: () => matching(directory.projects, typed).map((project) => <ProjectCard key={project.caseId} project={project} />),
    clients: () => matching(directory.clients, typed).map((client) => <ClientCard key={client.conversationId} client={client} />),
  };
  const shown = cards[view]();
  if (shown.length > 0) return <div className="tv-grid">{shown}</div>;
  const { empty, help } = directoryViews[view];
  return (
    <section className="tv-empty">
      <Headset className="tv-icon" aria-hidden />
      <h2>{typed.trim() ? '没有找到匹配内容' : empty}</h2>
      <p>{help}</p>
      {view === 'mine' && <CommandButton look="is-primary" text="去云 FDE 市场" track={`${track}.market`} onPress={onMarket} />}
    </section>
  );
}

/** Opens the conversation with a provider, and leads there unless the user has gone elsewhere meanwhile. */
function useProviderChoice(controller: RowsProps['controller']) {
  const navigate = useNavigate();
  const isShown = useIsMounted();
  return async ({ userId }: FdeProvider) => {
    const conversationId = await controller.perform({
      name: userId,
      content: userId,
      send: (requestId) => directoryApi.openConversation(userId, requestId),
      done: () => '',
      refused: '暂时无法打开会话，请重试',
      rereads: [],
    });
    if (conversationId && isShown.current) navigate(conversationPath(conversationId));
  };
}
