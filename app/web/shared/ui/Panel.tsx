import type { ComponentProps, ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface PanelProps extends Pick<ComponentProps<'section'>, 'aria-label' | 'onSubmit' | 'children'> {
  readonly title: string;
  /** `h3` below the title of a record. */
  readonly heading?: 'h2' | 'h3';
  readonly text?: string;
  /** Stands at the end of the title's line. */
  readonly aside?: ReactNode;
}

/** A part of a page, with its title. Several of them stand in a `tv-panels`. One with an `onSubmit` is a form. */
export function Panel({ title, heading: Heading = 'h2', text, aside, children, ...part }: PanelProps) {
  const translate = useTranslate();
  const Part = part.onSubmit ? 'form' : 'section';
  return (
    <Part className="tv-panel" {...part}>
      <header className="tv-panel-head">
        <Heading>{translate(title)}</Heading>
        {text && <p>{translate(text)}</p>}
        {aside}
      </header>
      {children}
    </Part>
  );
}
