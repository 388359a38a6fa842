import { PageShell } from '#web/layouts/PageShell.tsx';
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CommunityPublishPage() {
  return (
    <PageShell page="community" title="发布社区帖子">
      <PagePlaceholder />
    </PageShell>
  );
}
