import { Bell, Search } from 'lucide-react';
import { useNavigate } from 'react-router';
import { unreadBadgeText } from '#web/features/notifications/unreadNotifications.ts';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';
import { LanguageSelect } from '#web/shared/i18n/LanguageSelect.tsx';
import { openCommandPalette } from '#web/shared/navigation/openCommandPalette.ts';
import { topbarPageActionsId } from '#web/shared/ui/TopbarPageActions.tsx';
import { DisplayModeButton } from './DisplayModeButton.tsx';

interface TopbarToolsProps {
  /** How many notices wait at the bell. */
  readonly unread: number;
  readonly onPreview: ((label: string, openDefault: () => void) => void) | undefined;
}

export function TopbarTools({ unread, onPreview }: TopbarToolsProps) {
  const translate = useTranslate();
  return (
    <>
      <div id={topbarPageActionsId} />
      <button
        className="tv-button tv-command"
        type="button"
        aria-label={translate('打开全局指令中心')}
        data-track="layouts/PageShell.openCommandPalette"
        onClick={openCommandPalette}
      >
        <Search className="tv-icon" aria-hidden />
        <span>{translate('搜索或指令')}</span>
        <kbd>Ctrl K</kbd>
      </button>
      <NotificationBell unread={unread} onPreview={onPreview} />
      <LanguageSelect />
      <DisplayModeButton />
    </>
  );
}

function NotificationBell({ unread, onPreview }: TopbarToolsProps) {
  const translate = useTranslate();
  const navigate = useNavigate();
  const badge = unread > 0 && unreadBadgeText(unread);

  const open = () => {
    const openDefault = () => navigate('/notifications');
    if (onPreview) onPreview('通知中心', openDefault);
    else openDefault();
  };
  return (
    <button
      className="tv-button is-quiet is-icon tv-bell"
      type="button"
      aria-label={badge ? `${translate('通知')}，${badge} ${translate('条未读')}` : translate('通知')}
      data-track="layouts/PageShell.onPreview"
      onClick={open}
    >
      <Bell className="tv-icon" aria-hidden />
      {badge && <b className="tv-badge">{badge}</b>}
    </button>
  );
}
