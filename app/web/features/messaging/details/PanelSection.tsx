import type { ReactNode } from 'react';

interface PanelSectionProps {
  readonly heading: ReactNode;
  /** A control or a link beside the heading. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
}

export const PanelSection = ({ heading, end, children }: PanelSectionProps) => (
  <section className="tv-panel">
    <div className="tv-panel-head">
      <h3>{heading}</h3>
      {end}
    </div>
    {children}
  </section>
);

export const trackOf = (point: string) => `features/messaging/ConversationDetailPanel.${point}`;
