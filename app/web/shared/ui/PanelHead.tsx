import type { LucideIcon } from 'lucide-react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './panelHead.css';

interface PanelHeadProps {
  readonly icon?: LucideIcon;
  readonly eyebrow?: string | undefined;
  readonly title: string;
  readonly aside?: string | undefined;
}

/** What a panel is about, with what belongs to it at the end of the line. */
export function PanelHead({ icon: Icon, eyebrow, title, aside }: PanelHeadProps) {
  const translate = useTranslate();
  return (
    <header className="tv-panel-head">
      {eyebrow && <small>{translate(eyebrow)}</small>}
      {Icon && <Icon className="tv-icon panel-head-icon" aria-hidden />}
      <h3>{translate(title)}</h3>
      {aside && <span>{translate(aside)}</span>}
    </header>
  );
}
