/*
 * Lists the destinations of the personal centre as plain data, grouped into work, services and
 * security. Nothing is computed here apart from the address of the contacts projects, which is
 * asked for once when the module loads. The closing type check holds each entry to the shape of
 * ProfileEntry and still keeps the group names and literal texts exact.
 */
import {
  BadgeCheck,
  Bell,
  CalendarCheck,
  Database,
  Gift,
  HeartPulse,
  IdCard,
  ListChecks,
  type LucideIcon,
  MailOpen,
  MapPinned,
  Radar,
  Scale,
  Share2,
  Shield,
} from 'lucide-react';
import { contactsProjectsUrl } from '#web/shared/navigation/contactsView.ts';
import { sectionIcons } from '#web/shared/navigation/sectionIcons.ts';

export interface ProfileEntry {
  /**
   * Untranslated wording, which EntryPanel translates when it draws the row. It is also the React
   * key there, so it must differ from the other titles of its group.
   */
  readonly title: string;
  readonly description: string;
  /**
   * An address within the app. It may carry a query, as the task list does with view=mine.
   */
  readonly to: string;
  /**
   * The component itself, not a drawn element. The capital letter lets JSX use it as a tag after
   * destructuring.
   */
  readonly Icon: LucideIcon;
}

/** Where the personal centre leads, by the groups in which it shows the ways. */
export const profileMenuEntries = {
  work: [
    { title: '我的任务', description: '查看任务与交付进度', to: '/tasks?view=mine', Icon: sectionIcons.tasks },
    { title: '我的能力卡', description: '管理能力与服务展示', to: '/capabilities?view=mine', Icon: IdCard },
    { title: '节点推送', description: '查看节点匹配信息', to: '/me/pushes', Icon: Radar },
    { title: '我的预约', description: '查看预约与服务安排', to: '/appointments', Icon: CalendarCheck },
    { title: '受邀项目', description: '查看项目协作邀请', to: contactsProjectsUrl(), Icon: MailOpen },
    { title: '工作台', description: '进入消息与协作会话', to: '/messages', Icon: sectionIcons.messages },
  ],
  services: [
    { title: '通知中心', description: '查看平台与系统通知', to: '/notifications', Icon: Bell },
    { title: '待办', description: '集中查看待处理事项', to: '/profile/todos', Icon: ListChecks },
    { title: '我的心跳', description: '查看个人健康记录', to: '/health/assessment', Icon: HeartPulse },
    { title: '邀请奖励', description: '邀请码与奖励明细', to: '/me/invite', Icon: Gift },
    { title: '区域代理', description: '申请与进度记录', to: '/me/agency', Icon: MapPinned },
    { title: '信息共享', description: '代理共享授权管理', to: '/me/agency-sharing', Icon: Share2 },
  ],
  security: [
    { title: '实名认证', description: '管理身份认证信息', to: '/me/identity', Icon: BadgeCheck },
    { title: '账户隐私', description: '管理账户隐私设置', to: '/me/settings', Icon: Shield },
    { title: '数据权利', description: '查看个人数据与权利', to: '/me/data-rights', Icon: Database },
    { title: '处罚申诉', description: '查看本人申诉与处理进展', to: '/me/appeals', Icon: Scale },
  ],
} as const satisfies Record<string, readonly ProfileEntry[]>;
