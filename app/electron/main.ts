/** Starts the client on Windows and macOS. Nothing waits here: Electron gets ready only when this module has run to its end. */
import { startHost } from '#app/main.ts';
import { createElectronHost } from './host.ts';

void startHost(createElectronHost());
