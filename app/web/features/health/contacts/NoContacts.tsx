import { HealthNothing } from '#web/features/health/HealthUi.tsx';

/** Only after a reading that succeeded: whoever believes that nobody is named may leave it at that. */
export const NoContacts = () => <HealthNothing title="还没有紧急联系人" text="没有名单时，健康告警只会通知你本人，不会有人收到短信。" />;
