import { contextBridge, ipcRenderer } from "electron";

// Runs before every page's own bridge script, in the world that the page can't reach.
globalThis.bridgePort = {
  arguments: process.argv,
  send: (channel, ...args) => ipcRenderer.send("page", channel, ...args),
  on: (channel, run) => void ipcRenderer.on(channel, (_event, ...args) => run(...args)),
  expose: (name, api) => contextBridge.exposeInMainWorld(name, api),
};
