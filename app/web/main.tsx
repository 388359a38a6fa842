/*
 * Starts the web app: it finds the root element, restores the display language and then renders
 * the app into that element.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './firstFrame.ts';
import './styles/tokens.css';
import './styles/components.css';
import { AppRoot } from './AppRoot.tsx';
import { desktopBridge } from './shared/desktop/desktopBridge.ts';
import { restoreDisplayLanguage } from './shared/i18n/displayLanguage.ts';

const container = document.getElementById('root');
if (!container) throw new Error('The page has no root element');

// Awaited so that the first render already happens after the language is restored.
await restoreDisplayLanguage();
createRoot(container).render(
  <StrictMode>
    <AppRoot windowControls={desktopBridge()?.windowControls} />
  </StrictMode>,
);
