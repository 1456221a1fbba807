/*
 * Gives the page its only object for reaching the main process, `window.desktop`, which passes
 * names and payloads on unchecked.
 */
import { contextBridge, ipcRenderer } from 'electron';
import type { DesktopBridge } from './bridge';

const bridge: DesktopBridge = {
  request: (name, payload, call) => ipcRenderer.invoke(name, payload, call),
  requestSync: (name, payload) => ipcRenderer.sendSync(name, payload),
  tell: (name, payload) => ipcRenderer.send(name, payload),
  listen(name, listener) {
    // Keeps the event from the page; `off` needs this same function again.
    const receive = (_event: unknown, payload: unknown) => listener(payload);
    ipcRenderer.on(name, receive);
    // Whatever this answers is copied for the page.
    return () => void ipcRenderer.off(name, receive);
  },
};

contextBridge.exposeInMainWorld('desktop', bridge);
