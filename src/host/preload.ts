import { contextBridge, ipcRenderer } from "electron"
import { callByPath } from "./call-by-path"
import { OPEN_EXTERNAL } from "./channels"

// Runs before the page's scripts. The page is isolated and reaches the host only through these two objects.
contextBridge.exposeInMainWorld("hostMessenger", {
  send: (channel: string, ...data: unknown[]) => ipcRenderer.send("page", channel, data),
  on: (channel: string, handler: (event: unknown, ...data: unknown[]) => void) => {
    // The real event would hand the page a way to every channel.
    ipcRenderer.on(`host:${channel}`, (_event, ...data) => handler({}, ...data))
  },
})
contextBridge.exposeInMainWorld("hostShell", {
  openExternal: (url: string) => ipcRenderer.send("page", OPEN_EXTERNAL, [url]),
})

// Calls of the host: the path and the arguments arrive as data and go on as data.
ipcRenderer.on("call", async (_event, id: number, path: string, data: unknown[]) => {
  if (document.readyState !== "complete") await new Promise(done => addEventListener("load", done, { once: true }))
  const answer = await contextBridge.executeInMainWorld({ func: callByPath, args: [path, data] })
  ipcRenderer.send("answer", id, answer)
})
