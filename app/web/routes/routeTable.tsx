import { type ReactElement, useEffect } from 'react';
import { Navigate, type RouteObject, useRoutes } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { CodexAuthDialog } from '#web/features/codex/CodexAuthDialog.tsx';
import { CodexNetworkDialog } from '#web/features/codex/CodexNetworkDialog.tsx';
import { recordRunsOfLeavers } from '#web/features/messaging/runs/runsOfLeavers.ts';
import { IdentityRequiredDialog } from '#web/features/profile/identity/IdentityRequiredDialog.tsx';
import { CommandPalette } from '#web/layouts/CommandPalette.tsx';
import type { PageAddress } from '#web/shared/pages.ts';
import { CapabilityPublishRoute } from './CapabilityPublishRoute.tsx';
import {
  AgentManagement,
  AgentRegistrationPage,
  BillingPage,
  CallSurface,
  CloudFdePage,
  CommunityPublishPage,
  EditProfilePage,
  IdentityVerifyPage,
  IntegrationPages,
  NotificationsPage,
  TaskCommunicationPage,
  TaskPublishPage,
  TodosPage,
  WalletPage,
} from './lazyPages.ts';
import { MainPagesHost } from './MainPagesHost.tsx';
import { LegacyRedirect, LegacyTaskDetailRedirect, PublishModeRedirect } from './redirects.tsx';
import { BesidePage, GuardedRoute, InnerRoute, NowhereRoute, ShellLazyPage } from './wrappers.tsx';

export default function GuardedRoutes() {
  const { status } = useAuth();
  useEffect(recordRunsOfLeavers, []);
  return (
    <>
      <IdentityRequiredDialog />
      <CommandPalette />
      {useRoutes(routeTable)}
      <CodexAuthDialog />
      <CodexNetworkDialog />
      {status === 'authenticated' && (
        <BesidePage>
          <CallSurface />
        </BesidePage>
      )}
    </>
  );
}

/** What is shown at the address of each page. Those that need no sign-in stand in `AppRoutes.tsx`. */
const pageElements: Readonly<Record<Exclude<PageAddress, '/login' | '/register' | '/forgot-password'>, ReactElement>> = {
  '/messages': <MainPagesHost />,
  '/tasks': <MainPagesHost />,
  '/capabilities': <MainPagesHost />,
  '/agents': <MainPagesHost />,
  '/community': <MainPagesHost />,
  '/profile': <MainPagesHost />,
  '/me': <MainPagesHost />,
  '/profile/themes': <MainPagesHost />,

  '/tasks/publish': <GuardedRoute page="tasks" child={<TaskPublishPage view="choice" />} />,
  '/tasks/publish/regular': <GuardedRoute page="tasks" child={<TaskPublishPage view="regular" />} />,
  '/tasks/publish/chat': <GuardedRoute page="tasks" child={<TaskPublishPage view="chat" />} />,
  '/tasks/publish/materials': <GuardedRoute page="tasks" child={<TaskPublishPage view="materials" />} />,
  '/tasks/publish/plan': <GuardedRoute page="tasks" child={<TaskPublishPage view="plan" />} />,
  '/tasks/publish/node': <GuardedRoute page="tasks" child={<TaskPublishPage view="node" />} />,
  '/tasks/publish/review': <GuardedRoute page="tasks" child={<TaskPublishPage view="review" />} />,
  '/tasks/publish/edit': <GuardedRoute page="tasks" child={<TaskPublishPage view="edit" />} />,
  '/tasks/publish/workflow': <ShellLazyPage name="workflow" page="tasks" title="协作任务" backTo="/tasks/publish" />,
  '/tasks/:taskId': <ShellLazyPage name="task" page="tasks" title="任务履约" backTo="/tasks" />,
  '/tasks/:taskId/lifecycle': <ShellLazyPage name="task" page="tasks" title="任务履约" backTo="/tasks" />,
  '/tasks/:taskId/nodes/:nodeId/deliver': <ShellLazyPage name="nodeDelivery" page="tasks" title="正式节点交付" />,
  '/tasks/:taskId/nodes/:nodeId/accept': <ShellLazyPage name="nodeAcceptance" page="tasks" title="节点交付验收" />,
  '/tasks/:taskId/whole-delivery': <ShellLazyPage name="wholeDelivery" page="tasks" title="整单正式交付" />,
  '/tasks/:taskId/whole-acceptance': <ShellLazyPage name="wholeAcceptance" page="tasks" title="整单验收" />,
  '/tasks/:taskId/nodes/:nodeId/settlement': <ShellLazyPage name="settlement" page="tasks" title="节点结算" />,
  '/tasks/:taskId/nodes/:nodeId/dispute': <ShellLazyPage name="dispute" page="tasks" title="节点争议" />,
  '/tasks/:taskId/dispute': <ShellLazyPage name="dispute" page="tasks" title="整单争议" />,
  '/tasks/:taskId/final-confirmation': <ShellLazyPage name="final" page="tasks" title="最终确认" />,
  '/tasks/:taskId/rating-archive': <ShellLazyPage name="rating" page="tasks" title="评价与归档" />,
  '/disputes/:disputeId': <ShellLazyPage name="evidence" page="tasks" title="争议证据室" />,
  '/me/pushes': <ShellLazyPage name="pushes" page="tasks" title="节点推送" />,
  '/friends/add': <GuardedRoute page="tasks" child={<TaskCommunicationPage />} />,

  '/capabilities/publish/:mode': <CapabilityPublishRoute />,
  '/capabilities/:capabilityId': <ShellLazyPage name="capability" page="capabilities" title="能力服务详情" backTo="/capabilities" />,
  '/capabilities/:capabilityId/appointment': <ShellLazyPage name="booking" page="capabilities" title="预约服务" />,
  '/appointments': <ShellLazyPage name="appointments" page="capabilities" title="我的预约" />,
  '/appointments/:appointmentId': <ShellLazyPage name="appointment" page="capabilities" title="预约详情" />,
  '/appointments/:appointmentId/refund': <ShellLazyPage name="appointmentRefund" page="capabilities" title="协商退款" />,
  '/appointments/:appointmentId/dispute': <ShellLazyPage name="appointmentDispute" page="capabilities" title="预约争议" />,

  '/agents/register': <GuardedRoute page="agents" child={<AgentRegistrationPage mode="create" />} />,
  '/agents/configure': <GuardedRoute page="agents" child={<AgentRegistrationPage mode="config" />} />,
  '/agents/listing': <GuardedRoute page="agents" child={<AgentManagement mode="listing" />} />,
  '/agents/services/:listingId': <ShellLazyPage name="service" page="agents" title="智能体服务" />,
  '/agents/services/:listingId/order': <ShellLazyPage name="orders" mode="create" page="agents" title="选用智能体服务" />,
  '/agents/orders/:orderId': <ShellLazyPage name="orders" mode="detail" page="agents" title="服务订单" />,
  '/agents/cloud-register': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/connections': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/connections/:id': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/integrations': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/integrations/new': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/integrations/:id': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/external-requests/:id': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/:id/external-service': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/:id/test': <GuardedRoute page="agents" child={<IntegrationPages />} />,
  '/agents/:id/distribution': <GuardedRoute page="agents" child={<IntegrationPages />} />,

  '/community/publish': <GuardedRoute page="community" child={<CommunityPublishPage />} />,

  '/cloud-fde/*': <InnerRoute page="cloud-fde" title="云 FDE" child={<CloudFdePage />} />,
  '/billing/*': <InnerRoute page="billing" title="套餐与积分" child={<BillingPage />} />,

  '/notifications': <InnerRoute title="通知中心" child={<NotificationsPage />} />,
  '/profile/edit': <InnerRoute title="编辑资料" child={<EditProfilePage />} />,
  '/profile/todos': <InnerRoute title="我的待办" child={<TodosPage />} />,
  '/profile/wallet': <InnerRoute title="钱包" child={<WalletPage />} />,
  '/profile/identity': <InnerRoute title="实名认证" child={<IdentityVerifyPage />} />,
  '/me/identity': <InnerRoute title="实名认证" child={<IdentityVerifyPage />} />,
  '/me/settings': <ShellLazyPage name="settings" title="账户设置" />,
  '/me/data-rights': <ShellLazyPage name="dataRights" title="数据权利" />,
  '/me/appeals': <ShellLazyPage name="appeals" title="处罚申诉" />,
  '/me/invite': <ShellLazyPage name="invite" title="邀请与奖励" />,
  '/me/agency': <ShellLazyPage name="agency" title="区域代理申请" />,
  '/me/agency-sharing': <ShellLazyPage name="sharing" title="代理信息共享" />,
  '/me/practice': <ShellLazyPage name="practice" title="实践履历与证书" />,

  '/health/assessment': <ShellLazyPage name="healthAssessment" title="健康自评" />,
  '/health/plan': <ShellLazyPage name="healthPlan" title="今日健康计划" />,
  '/health/checkin': <ShellLazyPage name="healthCheckin" title="健康打卡" />,
  '/health/reports': <ShellLazyPage name="healthReports" title="健康报告" />,
  '/health/reports/:reportId': <ShellLazyPage name="healthReports" title="报告详情" />,
  '/health/devices': <ShellLazyPage name="healthDevices" title="健康设备" />,
  '/health/watch': <ShellLazyPage name="healthWatch" title="健康监测" />,
  '/health/plaza': <ShellLazyPage name="healthPlaza" title="健康广场" />,
  '/health/emergency-contacts': <ShellLazyPage name="healthContacts" title="紧急联系人" />,
  '/health/alerts/:eventId': <ShellLazyPage name="healthAlert" title="紧急告警" backTo="/notifications" />,
};

/** The pages, and the other addresses that lead to one. The most specific pattern serves a path, wherever it stands. */
export const routeTable: RouteObject[] = [
  ...Object.entries(pageElements).map(([path, element]) => ({ path, element })),
  { path: '/tasks/publish/form', element: <PublishModeRedirect domain="tasks" /> },
  { path: '/tasks/detail', element: <LegacyTaskDetailRedirect /> },
  { path: '/capabilities/publish', element: <Navigate to="/capabilities/publish/chat" replace /> },
  { path: '/agents/orders', element: <Navigate to="/agents?view=orders" replace /> },
  { path: '/community/publish/:mode', element: <PublishModeRedirect domain="community" /> },
  { path: '/health', element: <Navigate to="/health/assessment" replace /> },
  { path: '/task-invitations', element: <LegacyRedirect /> },
  { path: '/wallet', element: <LegacyRedirect /> },
  { path: '/me/wallet', element: <LegacyRedirect /> },
  { path: '/me/todos', element: <LegacyRedirect /> },
  { path: '/me/edit', element: <LegacyRedirect /> },
  { path: '/me/notifications', element: <LegacyRedirect /> },
  { path: '*', element: <NowhereRoute /> },
];
