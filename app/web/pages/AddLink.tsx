/*
 * Draws a link styled as a primary button with a plus icon. The translated text also serves as
 * label and tooltip, so the link keeps its name where the visible text is not displayed.
 */
import { Plus } from 'lucide-react';
import type { MouseEvent } from 'react';
import { Link } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './AddLink.css';

interface AddLinkProps {
  /**
   * Passed untranslated; the component translates it.
   */
  readonly text: string;
  readonly to: string;
  readonly track: string;
  /**
   * Runs before the router navigates; calling `preventDefault` on the event stops the navigation.
   */
  readonly onClick?: (event: MouseEvent) => void;
}

/** Stands beside many tabs, and leaves them the room on a narrow page. */
export function AddLink({ text, to, track, onClick }: AddLinkProps) {
  const name = useTranslate()(text);
  return (
    <Link className="tv-button is-primary add-link" to={to} aria-label={name} title={name} data-track={track} onClick={onClick}>
      <Plus className="tv-icon" aria-hidden />
      <span>{name}</span>
    </Link>
  );
}
