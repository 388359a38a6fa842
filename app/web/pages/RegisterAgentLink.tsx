import { Plus } from 'lucide-react';
import { Link } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import './RegisterAgentLink.css';

/** Stands beside the tabs of the agents, and leaves them the room on a narrow page. */
export function RegisterAgentLink({ track }: { readonly track: string }) {
  const name = useTranslate()('登记智能体');
  return (
    <Link className="tv-button is-primary agents-register" to="/agents/register" aria-label={name} title={name} data-track={track}>
      <Plus className="tv-icon" aria-hidden />
      <span>{name}</span>
    </Link>
  );
}
