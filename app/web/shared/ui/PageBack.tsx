import { ArrowLeft } from 'lucide-react';
import { createContext, useContext } from 'react';
import { createPortal } from 'react-dom';
import { Link, useLocation } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { openerOf, returnPointOf } from '#web/shared/navigation/returnPoint.ts';

/** The place for back links in the top bar: undefined outside a page frame, null until the frame is drawn. */
export const PageBackSlotContext = createContext<HTMLElement | null | undefined>(undefined);

type PageBackProps = {
  readonly label?: string;
  /** The element code, where the page has one of its own. */
  readonly track?: string;
} & ({ readonly to: string; readonly state?: unknown } | { readonly onClick: () => void; readonly disabled?: boolean });

/** Wherever a page places it, inside a page frame it stands in the top bar. */
export function PageBack(props: PageBackProps) {
  const slot = useContext(PageBackSlotContext);
  if (slot === undefined) return <BackControl {...props} />;
  return slot && createPortal(<BackControl {...props} />, slot);
}

function BackControl({ label = '返回', track, ...action }: PageBackProps) {
  const opener = openerOf(useLocation().state);
  // The label names the section that the page belongs to. A user who came from elsewhere goes back there instead.
  const name = useTranslate()(opener && 'to' in action ? '返回' : label);
  const look = {
    className: 'tv-button is-quiet is-icon tv-back',
    'aria-label': name,
    title: name,
    'data-track': track ?? `shared/ui/PageBack.${'to' in action ? 'Link' : 'onClick'}`,
  };
  const icon = <ArrowLeft className="tv-icon" aria-hidden />;
  const left = 'to' in action ? (opener ?? returnPointOf(action.to)) : undefined;
  return 'to' in action ? (
    <Link {...look} to={left?.address ?? action.to} state={action.state ?? left}>
      {icon}
    </Link>
  ) : (
    <button {...look} type="button" onClick={action.onClick} disabled={action.disabled}>
      {icon}
    </button>
  );
}
