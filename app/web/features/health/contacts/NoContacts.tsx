import { HealthNothing } from '#web/features/health/HealthUi.tsx';

const nobody = { title: '还没有紧急联系人', text: '没有名单时，健康告警只会通知你本人，不会有人收到短信。' };
export const allSwitchedOff = { title: '联系人都已停用', text: '健康告警只会通知你本人，不会有人收到短信。' };

interface NoContactsProps {
  /** There are some, but none of them is told. */
  readonly areOff?: boolean;
}

/** Only after a reading that succeeded: whoever believes that nobody is named may leave it at that. */
export const NoContacts = ({ areOff = false }: NoContactsProps) => <HealthNothing {...(areOff ? allSwitchedOff : nobody)} />;
