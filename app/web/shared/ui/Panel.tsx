import type { ComponentProps, ReactNode } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface PanelProps extends Omit<ComponentProps<'section'>, 'title'> {
  readonly title: string;
  /** `h3` below the title of a record. */
  readonly heading?: 'h2' | 'h3';
  readonly text?: string;
  /** Stands at the end of the title's line. */
  readonly aside?: ReactNode;
}

/** A part of a page, with its title. Several of them stand in a `tv-panels`. */
export function Panel({ title, heading: Heading = 'h2', text, aside, children, ...section }: PanelProps) {
  const translate = useTranslate();
  return (
    <section className="tv-panel" {...section}>
      <header className="tv-panel-head">
        <Heading>{translate(title)}</Heading>
        {text && <p>{translate(text)}</p>}
        {aside}
      </header>
      {children}
    </section>
  );
}
