import type { ReactNode } from 'react';
import { PageBack } from '#web/shared/ui/PageBack.tsx';
import { PageSubject } from '#web/shared/ui/PageSubject.tsx';

interface ProfileSubpageProps {
  /** What the page is for. */
  readonly text?: string;
  readonly children: ReactNode;
}

/** A page below the personal centre, which it leads back to. */
export function ProfileSubpage({ text, children }: ProfileSubpageProps) {
  return (
    <div className="tv-stack">
      <PageBack to="/profile" label="返回个人中心" />
      {text && <PageSubject text={text} />}
      {children}
    </div>
  );
}
