/*
 * Puts the invites view on a page, passing it nothing.
 */
import { Invites } from '#web/features/profile/invites/Invites.tsx';

export default function InvitePage() {
  return <Invites />;
}
