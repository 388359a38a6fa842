import { apiBaseUrl } from '#web/buildSettings.ts';

export const desktopClientVersion = '0.1.24';
export const desktopDownloadUrl = `${apiBaseUrl}/dodozu/downloads/Telvaro-Desktop-${desktopClientVersion}-windows-x64-setup.exe`;
