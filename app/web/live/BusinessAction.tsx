import { Link } from 'react-router';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

interface BusinessActionProps {
  /** `tasks`, `capabilities`, or any other word for an agent service. */
  readonly kind: string;
  readonly item: { readonly key: string };
}

/** Leads from a card to the page on which its business goes on. */
export function BusinessAction({ kind, item }: BusinessActionProps) {
  const translate = useTranslate();
  const { to, text } = businessPage(kind, encodeURIComponent(item.key));
  return (
    <Link className="tv-button is-primary" to={to} data-track="live/BusinessAction.Link">
      {translate(text)}
    </Link>
  );
}

function businessPage(kind: string, key: string) {
  if (kind === 'tasks') return { to: `/tasks/${key}/lifecycle`, text: '查看认领合同与履约' };
  if (kind === 'capabilities') return { to: `/capabilities/${key}`, text: '查看服务包与预约' };
  return { to: `/agents/services/${key}`, text: '查看服务与创建订单' };
}
