import { lazyPage } from '#web/shared/ui/loading/lazyPage.tsx';

/** The pages that `LazyPage` shows by name. Each is fetched when it is first drawn, as are those below. */
export const lazyPages = {
  messages: lazyPage(() => import('#web/pages/messages/MessagesPage.tsx')),

  task: lazyPage(() => import('#web/pages/taskDetail/TaskDetailPage.tsx')),
  nodeDelivery: lazyPage(() => import('#web/features/task-lifecycle/delivery/TaskNodeDelivery.tsx')),
  wholeDelivery: lazyPage(() => import('#web/features/task-lifecycle/delivery/TaskWholeDelivery.tsx')),
  nodeAcceptance: lazyPage(() => import('#web/features/task-lifecycle/acceptance/TaskNodeAcceptance.tsx')),
  wholeAcceptance: lazyPage(() => import('#web/features/task-lifecycle/acceptance/TaskWholeAcceptance.tsx')),
  settlement: lazyPage(() => import('#web/features/task-lifecycle/settlement/NodeSettlement.tsx')),
  dispute: lazyPage(() => import('#web/features/task-lifecycle/dispute/DisputeForm.tsx')),
  evidence: lazyPage(() => import('#web/features/task-lifecycle/dispute/EvidenceRoom.tsx')),
  final: lazyPage(() => import('#web/features/task-lifecycle/settlement/FinalConfirmation.tsx')),
  rating: lazyPage(() => import('#web/features/task-lifecycle/rating/RatingArchive.tsx')),
  pushes: lazyPage(() => import('#web/pages/NodePushesPage.tsx')),
  workflow: lazyPage(() => import('#web/features/task-publish/portable/PortableWorkflowPage.tsx')),

  capabilities: lazyPage(() => import('#web/pages/CapabilitiesPage.tsx')),
  capability: lazyPage(() => import('#web/features/capability-appointment/detail/CapabilityDetail.tsx')),
  booking: lazyPage(() => import('#web/features/capability-appointment/booking/CapabilityBooking.tsx')),
  appointments: lazyPage(() => import('#web/features/capability-appointment/list/AppointmentLists.tsx')),
  appointment: lazyPage(() => import('#web/pages/CapabilityAppointmentDetailPage.tsx')),
  appointmentRefund: lazyPage(() => import('#web/features/capability-appointment/refund/RefundTracking.tsx')),
  appointmentDispute: lazyPage(() => import('#web/features/capability-appointment/dispute/AppointmentDisputeForm.tsx')),

  agents: lazyPage(() => import('#web/pages/AgentsPage.tsx')),
  service: lazyPage(() => import('#web/features/service-orders/listing/ServiceListingDetail.tsx')),
  orders: lazyPage(() => import('#web/features/service-orders/order/ServiceOrderPage.tsx')),

  community: lazyPage(() => import('#web/pages/CommunityPage.tsx')),

  settings: lazyPage(() => import('#web/pages/SettingsPage.tsx')),
  dataRights: lazyPage(() => import('#web/features/profile/rights/DataRightsPage.tsx')),
  appeals: lazyPage(() => import('#web/features/profile/rights/ImAppealsPage.tsx')),
  invite: lazyPage(() => import('#web/features/profile/invites/InvitePage.tsx')),
  agency: lazyPage(() => import('#web/pages/AgencyApplyPage.tsx')),
  sharing: lazyPage(() => import('#web/features/agency/sharing/AgencySharingPage.tsx')),
  practice: lazyPage(() => import('#web/pages/PracticePage.tsx')),

  healthAssessment: lazyPage(() => import('#web/features/health/loop/HealthAssessmentPage.tsx')),
  healthPlan: lazyPage(() => import('#web/features/health/loop/HealthPlanPage.tsx')),
  healthCheckin: lazyPage(() => import('#web/features/health/loop/HealthCheckinPage.tsx')),
  healthReports: lazyPage(() => import('#web/features/health/loop/HealthReportPage.tsx')),
  healthDevices: lazyPage(() => import('#web/features/health/devices/HealthDevicesPage.tsx')),
  healthWatch: lazyPage(() => import('#web/features/health/devices/HealthWatchPage.tsx')),
  healthPlaza: lazyPage(() => import('#web/features/health/plaza/HealthPlazaPage.tsx')),
  healthContacts: lazyPage(() => import('#web/features/health/contacts/HealthEmergencyContactsPage.tsx')),
  healthAlert: lazyPage(() => import('#web/features/health/contacts/HealthContactAlertPage.tsx')),

  notFound: lazyPage(() => import('#web/pages/NotFoundPage.tsx')),
};

export const CallSurface = lazyPage(() => import('#web/features/call/CallSurface.tsx'));

export const PublishEntry = lazyPage(() => import('./PublishEntry.tsx'));
export const MarketPageSwitch = lazyPage(() => import('#web/pages/MarketPageSwitch.tsx'));
export const ProfileHome = lazyPage(() => import('#web/pages/ProfileHome.tsx'));
export const ThemesPage = lazyPage(() => import('#web/pages/ThemesPage.tsx'));

export const TaskPublishPage = lazyPage(() => import('#web/pages/taskPublish/TaskPublishPage.tsx'));
export const TaskCommunicationPage = lazyPage(() => import('#web/pages/TaskCommunicationPage.tsx'));
export const CapabilityPublishWorkspace = lazyPage(() => import('#web/features/capability-publish/CapabilityPublishWorkspace.tsx'));
export const AgentRegistrationPage = lazyPage(() => import('#web/pages/AgentRegistrationPage.tsx'));
export const AgentManagement = lazyPage(() => import('#web/pages/AgentManagement.tsx'));
export const IntegrationPages = lazyPage(() => import('#web/pages/IntegrationPages.tsx'));
export const CommunityPublishPage = lazyPage(() => import('#web/pages/CommunityPublishPage.tsx'));

export const NotificationsPage = lazyPage(() => import('#web/pages/NotificationsPage.tsx'));
export const IdentityVerifyPage = lazyPage(() => import('#web/pages/IdentityVerifyPage.tsx'));
export const EditProfilePage = lazyPage(() => import('#web/pages/EditProfilePage.tsx'));
export const TodosPage = lazyPage(() => import('#web/pages/TodosPage.tsx'));
export const WalletPage = lazyPage(() => import('#web/features/wallet/WalletOverview.tsx'));
export const BillingPage = lazyPage(() => import('#web/features/billing/BillingPage.tsx'));
export const CloudFdePage = lazyPage(() => import('#web/pages/CloudFdePage.tsx'));
