import type { ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { PageBack } from '#web/shared/ui/PageBack.tsx';

interface ProfileSubpageProps {
  /** What the page is for. */
  readonly text: string;
  readonly children: ReactNode;
}

/** A page below the personal centre, which it leads back to. */
export function ProfileSubpage({ text, children }: ProfileSubpageProps) {
  const translate = useTranslate();
  return (
    <div className="tv-stack">
      <PageBack to="/profile" label="返回个人中心" />
      <header className="tv-subject">
        <div>
          <p>{translate(text)}</p>
        </div>
      </header>
      {children}
    </div>
  );
}
