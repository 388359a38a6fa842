import { useState } from 'react';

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
  const [initial = '用'] = name.trim();
  return (
    <span className={`tv-avatar ${className}`} aria-hidden>
      {src && src !== failedSrc ? <img src={src} alt="" onError={() => setFailedSrc(src)} /> : initial}
    </span>
  );
}
