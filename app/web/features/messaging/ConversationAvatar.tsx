/*
 * Finds the best picture there is for a conversation or a person. It tries the image given, then
 * the faces of members, then an icon for the kind, and last the first character of the title. A
 * picture that fails to load is noted in `broken`, and the next render moves on to what is left.
 */
import { ClipboardList, HeartPulse, type LucideIcon, Megaphone, UserRound, Users } from 'lucide-react';
import { useState } from 'react';
import { firstCharacter } from '#web/shared/format/text.ts';
import type { ConversationKind, ConversationMember } from './conversations.ts';

interface ConversationAvatarProps {
  readonly title: string;
  readonly image?: string | undefined;
  readonly kind?: ConversationKind;
  readonly members?: readonly ConversationMember[];
  readonly viewerUserId?: string;
  /** `is-large` or `is-small`. */
  readonly className?: string;
}

const icons: Readonly<Record<ConversationKind, LucideIcon>> = {
  system: Megaphone,
  group: Users,
  task: ClipboardList,
  service: ClipboardList,
  health: HeartPulse,
  direct: UserRound,
};

/** The picture of a conversation or a person; without one those of the members, else a sign. */
export function ConversationAvatar({ title, image, kind, members = [], viewerUserId, className = '' }: ConversationAvatarProps) {
  // Addresses that failed to load. None is taken out again, so a failed one is not retried while
  // the component stays mounted.
  const [broken, setBroken] = useState<readonly string[]>([]);
  const isShown = (url: string | undefined): url is string => Boolean(url) && !broken.includes(url ?? '');
  // In a direct conversation only the first member other than the viewer counts.
  const people = kind === 'direct' ? members.filter(({ userId }) => userId !== viewerUserId).slice(0, 1) : members;
  // Broken pictures are dropped before the cut to three, so another member moves up: of five, with
  // the first broken, the second to fourth are drawn.
  const faces = people
    .map(({ avatarUrl }) => avatarUrl)
    .filter(isShown)
    .slice(0, 3);
  // A single face fills the whole avatar only in a direct conversation. Elsewhere `picture` stays
  // undefined, which leads to the group of small faces below.
  const picture = isShown(image) ? image : kind === 'direct' ? faces[0] : undefined;
  const isRound = !kind || kind === 'direct';
  // Without a kind it stands for a person, who gets a letter instead of an icon.
  const Icon = kind && icons[kind];

  if (!picture && faces.length > 0) {
    return (
      <span className="tv-avatars" aria-hidden="true">
        {faces.map((url) => (
          <span key={url} className="tv-avatar is-small">
            <img src={url} alt="" onError={() => setBroken((urls) => [...urls, url])} />
          </span>
        ))}
      </span>
    );
  }
  return (
    <span className={`tv-avatar ${isRound ? '' : 'is-square'} ${className}`} aria-hidden="true">
      {picture ? (
        <img src={picture} alt="" onError={() => setBroken((urls) => [...urls, picture])} />
      ) : Icon ? (
        <Icon className="tv-icon" />
      ) : (
        firstCharacter(title) || '会'
      )}
    </span>
  );
}
