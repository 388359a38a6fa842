import { Navigate, type RouteObject, useRoutes } from 'react-router';
import { useAuth } from '#web/features/auth/AuthProvider.tsx';
import { CapabilityPublishRoute } from './CapabilityPublishRoute.tsx';
import {
  AgentManagement,
  AgentRegistrationPage,
  BillingPage,
  CallPanel,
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
  return (
    <>
      {useRoutes(routeTable)}
      {status === 'authenticated' && (
        <BesidePage>
          <CallPanel />
        </BesidePage>
      )}
    </>
  );
}

/**
 * Every address behind the sign-in. The most specific pattern serves a path, wherever it stands;
 * of two equally specific ones the upper does.
 */
export const routeTable: RouteObject[] = [
  { path: '/messages', element: <MainPagesHost /> },
  { path: '/tasks', element: <MainPagesHost /> },
  { path: '/capabilities', element: <MainPagesHost /> },
  { path: '/agents', element: <MainPagesHost /> },
  { path: '/community', element: <MainPagesHost /> },
  { path: '/profile', element: <MainPagesHost /> },
  { path: '/me', element: <MainPagesHost /> },
  { path: '/profile/themes', element: <MainPagesHost /> },

  { path: '/tasks/publish', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="choice" />} /> },
  { path: '/tasks/publish/regular', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="regular" />} /> },
  { path: '/tasks/publish/chat', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="chat" />} /> },
  { path: '/tasks/publish/materials', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="materials" />} /> },
  { path: '/tasks/publish/plan', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="plan" />} /> },
  { path: '/tasks/publish/node', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="node" />} /> },
  { path: '/tasks/publish/review', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="review" />} /> },
  { path: '/tasks/publish/edit', element: <GuardedRoute page="tasks" child={<TaskPublishPage view="edit" />} /> },
  {
    path: '/tasks/publish/workflow',
    element: <ShellLazyPage name="workflow" page="tasks" title="协作任务" backTo="/tasks/publish" />,
  },
  { path: '/tasks/publish/form', element: <PublishModeRedirect domain="tasks" /> },
  { path: '/tasks/detail', element: <LegacyTaskDetailRedirect /> },
  { path: '/tasks/:taskId', element: <ShellLazyPage name="task" page="tasks" title="任务履约" backTo="/tasks" /> },
  { path: '/tasks/:taskId/lifecycle', element: <ShellLazyPage name="task" page="tasks" title="任务履约" backTo="/tasks" /> },
  { path: '/tasks/:taskId/nodes/:nodeId/deliver', element: <ShellLazyPage name="nodeDelivery" page="tasks" title="正式节点交付" /> },
  { path: '/tasks/:taskId/nodes/:nodeId/accept', element: <ShellLazyPage name="nodeAcceptance" page="tasks" title="节点交付验收" /> },
  { path: '/tasks/:taskId/whole-delivery', element: <ShellLazyPage name="wholeDelivery" page="tasks" title="整单正式交付" /> },
  { path: '/tasks/:taskId/whole-acceptance', element: <ShellLazyPage name="wholeAcceptance" page="tasks" title="整单验收" /> },
  { path: '/tasks/:taskId/nodes/:nodeId/settlement', element: <ShellLazyPage name="settlement" page="tasks" title="节点结算" /> },
  { path: '/tasks/:taskId/nodes/:nodeId/dispute', element: <ShellLazyPage name="dispute" page="tasks" title="节点争议" /> },
  { path: '/tasks/:taskId/dispute', element: <ShellLazyPage name="dispute" page="tasks" title="整单争议" /> },
  { path: '/tasks/:taskId/final-confirmation', element: <ShellLazyPage name="final" page="tasks" title="最终确认" /> },
  { path: '/tasks/:taskId/rating-archive', element: <ShellLazyPage name="rating" page="tasks" title="评价与归档" /> },
  { path: '/disputes/:disputeId', element: <ShellLazyPage name="evidence" page="tasks" title="争议证据室" /> },
  { path: '/me/pushes', element: <ShellLazyPage name="pushes" page="tasks" title="节点推送" /> },
  { path: '/friends/add', element: <GuardedRoute page="tasks" child={<TaskCommunicationPage />} /> },

  { path: '/capabilities/publish', element: <Navigate to="/capabilities/publish/chat" replace /> },
  { path: '/capabilities/publish/:mode', element: <CapabilityPublishRoute /> },
  {
    path: '/capabilities/:capabilityId',
    element: <ShellLazyPage name="capability" page="capabilities" title="能力服务详情" backTo="/capabilities" />,
  },
  { path: '/capabilities/:capabilityId/appointment', element: <ShellLazyPage name="booking" page="capabilities" title="预约服务" /> },
  { path: '/appointments', element: <ShellLazyPage name="appointments" page="capabilities" title="我的预约" /> },
  { path: '/appointments/:appointmentId', element: <ShellLazyPage name="appointment" page="capabilities" title="预约详情" /> },
  {
    path: '/appointments/:appointmentId/refund',
    element: <ShellLazyPage name="appointmentRefund" page="capabilities" title="协商退款" />,
  },
  {
    path: '/appointments/:appointmentId/dispute',
    element: <ShellLazyPage name="appointmentDispute" page="capabilities" title="预约争议" />,
  },

  { path: '/agents/register', element: <GuardedRoute page="agents" child={<AgentRegistrationPage mode="create" />} /> },
  { path: '/agents/configure', element: <GuardedRoute page="agents" child={<AgentRegistrationPage mode="config" />} /> },
  { path: '/agents/listing', element: <GuardedRoute page="agents" child={<AgentManagement mode="listing" />} /> },
  { path: '/agents/services/:listingId', element: <ShellLazyPage name="service" page="agents" title="智能体服务" /> },
  {
    path: '/agents/services/:listingId/order',
    element: <ShellLazyPage name="orders" mode="create" page="agents" title="选用智能体服务" />,
  },
  { path: '/agents/orders', element: <Navigate to="/agents?view=orders" replace /> },
  { path: '/agents/orders/:orderId', element: <ShellLazyPage name="orders" mode="detail" page="agents" title="服务订单" /> },
  { path: '/agents/cloud-register', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/connections', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/connections/:id', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/integrations', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/integrations/new', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/integrations/:id', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/external-requests/:id', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/:id/external-service', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/:id/test', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },
  { path: '/agents/:id/distribution', element: <GuardedRoute page="agents" child={<IntegrationPages />} /> },

  { path: '/community/publish', element: <GuardedRoute page="community" child={<CommunityPublishPage />} /> },
  { path: '/community/publish/:mode', element: <PublishModeRedirect domain="community" /> },

  { path: '/cloud-fde/*', element: <InnerRoute page="cloud-fde" title="云 FDE" child={<CloudFdePage />} /> },
  { path: '/billing/*', element: <InnerRoute page="billing" title="套餐与积分" child={<BillingPage />} /> },

  { path: '/notifications', element: <InnerRoute title="通知中心" child={<NotificationsPage />} /> },
  { path: '/profile/edit', element: <InnerRoute title="编辑资料" child={<EditProfilePage />} /> },
  { path: '/profile/todos', element: <InnerRoute title="我的待办" child={<TodosPage />} /> },
  { path: '/profile/wallet', element: <InnerRoute title="钱包" child={<WalletPage />} /> },
  { path: '/profile/identity', element: <InnerRoute title="实名认证" child={<IdentityVerifyPage />} /> },
  { path: '/me/identity', element: <InnerRoute title="实名认证" child={<IdentityVerifyPage />} /> },
  { path: '/me/settings', element: <ShellLazyPage name="settings" title="账户设置" /> },
  { path: '/me/data-rights', element: <ShellLazyPage name="dataRights" title="数据权利" /> },
  { path: '/me/appeals', element: <ShellLazyPage name="appeals" title="处罚申诉" /> },
  { path: '/me/invite', element: <ShellLazyPage name="invite" title="邀请与奖励" /> },
  { path: '/me/agency', element: <ShellLazyPage name="agency" title="区域代理申请" /> },
  { path: '/me/agency-sharing', element: <ShellLazyPage name="sharing" title="代理信息共享" /> },
  { path: '/me/practice', element: <ShellLazyPage name="practice" title="实践履历与证书" /> },

  { path: '/health', element: <Navigate to="/health/assessment" replace /> },
  { path: '/health/assessment', element: <ShellLazyPage name="healthAssessment" title="健康自评" /> },
  { path: '/health/plan', element: <ShellLazyPage name="healthPlan" title="今日健康计划" /> },
  { path: '/health/checkin', element: <ShellLazyPage name="healthCheckin" title="健康打卡" /> },
  { path: '/health/reports', element: <ShellLazyPage name="healthReports" title="健康报告" /> },
  { path: '/health/reports/:reportId', element: <ShellLazyPage name="healthReports" title="报告详情" /> },
  { path: '/health/devices', element: <ShellLazyPage name="healthDevices" title="健康设备" /> },
  { path: '/health/watch', element: <ShellLazyPage name="healthWatch" title="健康监测" /> },
  { path: '/health/plaza', element: <ShellLazyPage name="healthPlaza" title="健康广场" /> },
  { path: '/health/emergency-contacts', element: <ShellLazyPage name="healthContacts" title="紧急联系人" /> },
  { path: '/health/alerts/:eventId', element: <ShellLazyPage name="healthAlert" title="紧急告警" backTo="/notifications" /> },

  { path: '/task-invitations', element: <LegacyRedirect /> },
  { path: '/wallet', element: <LegacyRedirect /> },
  { path: '/me/wallet', element: <LegacyRedirect /> },
  { path: '/me/todos', element: <LegacyRedirect /> },
  { path: '/me/edit', element: <LegacyRedirect /> },
  { path: '/me/notifications', element: <LegacyRedirect /> },

  { path: '*', element: <NowhereRoute /> },
];
