import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './styles/tokens.css';
import './styles/components.css';
import { AppRoot } from './AppRoot.tsx';
import { applyAppearance, readAppearance } from './shared/appearance/appearance.ts';
import { desktopBridge } from './shared/desktop/desktopBridge.ts';
import { restoreDisplayLanguage } from './shared/i18n/displayLanguage.ts';

const container = document.getElementById('root');
if (!container) throw new Error('The page has no root element');

applyAppearance(readAppearance());
await restoreDisplayLanguage();
createRoot(container).render(
  <StrictMode>
    <AppRoot windowControls={desktopBridge()?.windowControls} />
  </StrictMode>,
);
