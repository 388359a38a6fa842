import { useSearchParams } from 'react-router';
import { CommunityComposer, type ComposerMode } from '#web/features/community-publish/CommunityComposer.tsx';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { idOrEmpty } from '#web/shared/api/businessId.ts';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';

export default function CommunityPublishPage() {
  const [query, setQuery] = useSearchParams();
  const mode: ComposerMode = query.get('mode') === 'ai' ? 'ai' : 'regular';
  const postId = idOrEmpty(query.get('postId'));
  const changeQuery = (change: (next: URLSearchParams) => void) =>
    setQuery(
      (now) => {
        const next = new URLSearchParams(now);
        change(next);
        return next;
      },
      { replace: true },
    );
  return (
    <PageShell page="community" title="发布社区帖子" variant="community-publish" backTo="/community">
      <RoutePort workspace={mode === 'ai'}>
        <CommunityComposer
          key={postId}
          postId={postId}
          mode={mode}
          onMode={(next) => changeQuery((query) => (next === 'ai' ? query.set('mode', 'ai') : query.delete('mode')))}
          onOtherPost={() => changeQuery((query) => query.delete('postId'))}
        />
      </RoutePort>
    </PageShell>
  );
}
