/** Puts the bridge into the page. It runs in a sandbox, where nothing but Electron itself can be loaded. */
import { contextBridge, type IpcRendererEvent, ipcRenderer } from 'electron';
import { createDesktopBridge } from '#app/bridge.ts';

const bridge = createDesktopBridge(
  {
    call: (channel, ...argument) => ipcRenderer.invoke(channel, ...argument),
    listen(channel, listener) {
      const forward = (_event: IpcRendererEvent, message: Parameters<typeof listener>[0]) => listener(message);
      ipcRenderer.on(channel, forward);
      return () => void ipcRenderer.off(channel, forward);
    },
  },
  process.platform === 'win32',
);

contextBridge.exposeInMainWorld('telvaroDesktop', bridge);
