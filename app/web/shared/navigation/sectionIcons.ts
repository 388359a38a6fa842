/*
 * Gives each section its icon. The record type demands an entry for every section, so adding a
 * section without one fails the type check.
 */
import { Bot, CircleUser, ClipboardList, Coins, Headset, IdCard, type LucideIcon, MessagesSquare, Newspaper, Palette } from 'lucide-react';
import type { NavSection } from './sections.ts';

export const sectionIcons: Readonly<Record<NavSection, LucideIcon>> = {
  messages: MessagesSquare,
  tasks: ClipboardList,
  capabilities: IdCard,
  agents: Bot,
  community: Newspaper,
  'cloud-fde': Headset,
  billing: Coins,
  profile: CircleUser,
  themes: Palette,
};
