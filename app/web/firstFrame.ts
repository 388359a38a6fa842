/** Runs before anything is painted, and well before the app itself has come: the window is never white first in a dark room. */
import { applyAppearance, readAppearance } from './shared/appearance/appearance.ts';
import { desktopBridge } from './shared/desktop/desktopBridge.ts';
import { readDisplayLanguage } from './shared/i18n/storedLanguage.ts';
import { isPublicPage } from './shared/navigation/isPublicPage.ts';
import { hasSession } from './shared/session/sessionStore.ts';

applyAppearance(readAppearance());
if (hasSession()) fetchPages().catch(() => undefined);

const mustSignIn = !hasSession() && !isPublicPage(location.pathname, location.search);
if (mustSignIn && readDisplayLanguage() === 'zh-CN') {
  showSignInIntro();
  // The app's script waits for this one. Once it runs, it would keep the browser from drawing.
  await nextPicture();
}

/** What whoever is signed in needs comes beside the app's script, not after it: on a slow line that takes long. A failure shows when it is drawn. */
function fetchPages(): Promise<unknown> {
  const isLanding = ['/', '/messages'].includes(location.pathname);
  return Promise.all([import('./routes/routeTable.tsx'), isLanding && import('./pages/messages/MessagesPage.tsx')]);
}

/** The loading line moves to where the form will be. */
function showSignInIntro(): void {
  const root = document.getElementById('root');
  const intro = document.querySelector<HTMLTemplateElement>('#sign-in-intro');
  if (!root || !intro) return;
  const page = document.createElement('div');
  page.className = 'tv-login';
  page.append(intro.content, ...root.children);
  root.append(page);
  if (!desktopBridge()?.windowControls) return;
  const titleBar = document.createElement('div');
  titleBar.className = 'tv-titlebar';
  root.prepend(titleBar);
}

/** Not for long: a hidden window draws nothing. */
function nextPicture(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 100);
  });
}
