import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { desktopBridge } from '#web/shared/desktop/desktopBridge.ts';

/** Opens the page that a link of the system leads to. A reload would end a call and whatever else is under way. */
export function useOutsideLinks(): void {
  const navigate = useNavigate();
  useEffect(() => desktopBridge()?.onOpenPage?.((path) => void navigate(path)), [navigate]);
}
