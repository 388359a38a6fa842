import { useState } from 'react';
import { firstCharacter } from '#web/shared/format/text.ts';

interface UserAvatarProps {
  /** Where the picture stands; empty for none. */
  readonly src: string;
  readonly name: string;
  /** `is-small`, `is-large` or `is-huge`. */
  readonly className?: string;
}

/** A person's picture or, without one, the first character of the name. The name itself stands beside it. */
export function UserAvatar({ src, name, className = '' }: UserAvatarProps) {
  const [failedSrc, setFailedSrc] = useState('');
  return (
    <span className={`tv-avatar ${className}`} aria-hidden>
      {src && src !== failedSrc ? <img src={src} alt="" onError={() => setFailedSrc(src)} /> : firstCharacter(name) || '用'}
    </span>
  );
}
