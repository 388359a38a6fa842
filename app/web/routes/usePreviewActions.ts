import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { showToast } from '#web/shared/ui/toasts.ts';

const publishActions = ['发布任务', '发布能力卡', '发布社区帖子'] as const;

export type PublishAction = (typeof publishActions)[number];

const previewActionRoutes: ReadonlyMap<string, string> = new Map([
  ['发布社区帖子', '/community/publish'],
  ['发布任务', '/tasks/publish'],
  ['发布能力卡', '/capabilities/publish/chat'],
  ['通知中心', '/notifications'],
  ['编辑资料', '/profile/edit'],
  ['待办', '/profile/todos'],
  ['钱包', '/profile/wallet'],
  ['我的佣金', '/profile/wallet'],
  ['节点推送', '/me/pushes'],
  ['我的预约', '/appointments'],
  ['我的心跳', '/health/assessment'],
  ['账户隐私', '/me/settings'],
  ['数据权利', '/me/data-rights'],
  ['处罚申诉', '/me/appeals'],
  ['邀请奖励', '/me/invite'],
  ['申请区域代理', '/me/agency'],
  ['代理信息共享', '/me/agency-sharing'],
  ['实践履历', '/me/practice'],
]);

const errorMark = '错误：';

/** What happens when a page hands up the name of an action: a publish dialog, another page, or a short notice. */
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
    const publishAction = publishActions.find((action) => action === label);
    const route = previewActionRoutes.get(label);
    if (publishAction && status === 'authenticated') setPublishing(publishAction);
    else if (route) navigate(route);
    else if (label.startsWith('调用智能体：')) navigate('/agents?view=mine');
    else if (label.startsWith(errorMark)) showToast(label.slice(errorMark.length), 'error');
    else showToast(label);
  };

  return { onPreview, publishing, endPublishing: () => setPublishing(undefined) };
}
