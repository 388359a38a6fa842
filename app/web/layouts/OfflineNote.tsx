import { useSyncExternalStore } from 'react';
import { useTranslate } from '#web/shared/i18n/displayLanguage.ts';

export function OfflineNote() {
  const translate = useTranslate();
  const isOnline = useSyncExternalStore(watchNetwork, () => navigator.onLine);
  if (isOnline) return null;
  return (
    <p className="tv-offline" role="status">
      {translate('网络连接已中断 · 已暂停重连并保留当前草稿，恢复联网后自动同步')}
    </p>
  );
}

function watchNetwork(redraw: () => void) {
  window.addEventListener('online', redraw);
  window.addEventListener('offline', redraw);
  return () => {
    window.removeEventListener('online', redraw);
    window.removeEventListener('offline', redraw);
  };
}
