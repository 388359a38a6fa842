import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { showToast } from '#web/shared/feedback/toasts.ts';

const publishActions = [
  { label: '发布任务', path: '/tasks/publish' },
  { label: '发布能力卡', path: '/capabilities/publish/chat' },
] as const;

export type PublishAction = (typeof publishActions)[number]['label'];

const errorMark = '错误：';

/** What happens when a market hands up the name of an action, or why one has failed: a publish dialog, its page, or a short notice. */
export function usePreviewActions() {
  const { status } = useAuth();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const [publishing, setPublishing] = useState<PublishAction>();

  const place = `${status} ${pathname}`;
  const [lastPlace, setLastPlace] = useState(place);
  if (place !== lastPlace) {
    setLastPlace(place);
    setPublishing(undefined);
  }

  const onPreview = (label: string) => {
    const action = publishActions.find((known) => known.label === label);
    if (!action) showToast(label.replace(errorMark, ''), 'error');
    else if (status === 'authenticated') setPublishing(action.label);
    else navigate(action.path);
  };

  return { onPreview, publishing, endPublishing: () => setPublishing(undefined) };
}
