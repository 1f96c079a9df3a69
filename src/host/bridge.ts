import type { HostMessenger } from "./channels"

/**
 * Gives the page in a Chromium window its two host objects. Runs in every frame before its own scripts, as text: it may
 * use nothing from outside. Gives the messenger where it has put one.
 */
export function installBridge(binding: string, pageOrigin: string, openExternal: string): HostMessenger | undefined {
  const scope = globalThis as unknown as Record<string, unknown>
  const post = scope[binding] as ((message: string) => void) | undefined
  delete scope[binding]
  if (!post || window !== window.top || window.origin !== pageOrigin) return undefined

  const handlers = new Map<string, ((event: unknown, ...data: any) => void)[]>()
  const send = (channel: string, ...data: unknown[]) => post(JSON.stringify([channel, ...data]))
  const messenger: HostMessenger = {
    send,
    on(channel, handler) {
      handlers.set(channel, [...(handlers.get(channel) ?? []), handler])
    },
  }
  // The host calls this to hand a message to the page.
  Object.defineProperty(messenger, "receive", {
    value: (channel: string, ...data: unknown[]) => {
      for (const handler of handlers.get(channel) ?? []) handler({}, ...data)
    },
  })
  scope.hostMessenger = messenger
  scope.hostShell = { openExternal: (url: string) => send(openExternal, url) }
  return messenger
}
