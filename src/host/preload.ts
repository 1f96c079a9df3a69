import { contextBridge, ipcRenderer } from "electron"
import { callByPath } from "./call-by-path"
import { type HostMessenger, OPEN_EXTERNAL, PUSH_SENDER_ARGUMENT } from "./channels"
import { startPushReceiver } from "./push-receiver"

// Runs before the page's scripts. The page is isolated and reaches the host only through two objects.
const messenger: HostMessenger = {
  canStayOnTop: true,
  send: (channel, ...data) => ipcRenderer.send("page", channel, data),
  on(channel, handler) {
    // The real event would hand the page a way to every channel.
    ipcRenderer.on(`host:${channel}`, (_event, ...data: any) => handler({}, ...data))
  },
}

const senderId = process.argv.find(arg => arg.startsWith(PUSH_SENDER_ARGUMENT))?.slice(PUSH_SENDER_ARGUMENT.length)
if (senderId) startPushReceiver(messenger, senderId)

contextBridge.exposeInMainWorld("hostMessenger", messenger)
contextBridge.exposeInMainWorld("hostShell", {
  openExternal: (url: string) => ipcRenderer.send("page", OPEN_EXTERNAL, [url]),
})

// Electron's menu bar takes the focus when Alt is released and nothing else was pressed meanwhile. It doesn't hear of
// clicks, nor of keys that the page has handled: after those, the release is kept from it.
let isAltUsed = false
const watchAlt = (event: KeyboardEvent | PointerEvent) => {
  // Its `key` is "Meta" on Linux while Shift is down.
  const isAlt = "keyCode" in event && event.keyCode === 18
  if (!isAlt) isAltUsed = event.altKey
  else if (event.type === "keyup") {
    if (isAltUsed || event.shiftKey) event.preventDefault()
    isAltUsed = false
  }
}
for (const type of ["keydown", "keyup", "pointerdown"] as const) addEventListener(type, watchAlt, true)

// Calls of the host: the path and the arguments arrive as data and go on as data.
ipcRenderer.on("call", async (_event, id: number, path: string, data: unknown[]) => {
  if (document.readyState !== "complete") await new Promise(done => addEventListener("load", done, { once: true }))
  try {
    const result = await contextBridge.executeInMainWorld({ func: callByPath, args: [path, data] })
    ipcRenderer.send("answer", id, { result })
  } catch (error) {
    ipcRenderer.send("answer", id, { error: String(error) })
  }
})
