/**
 * Gives the page its two host objects. Runs in the page before the page's own scripts, as text: it may use nothing from
 * outside. The page can reach the host only through them.
 */
export function installBridge(binding: string, pageOrigin: string, openExternal: string) {
  const scope = globalThis as unknown as Record<string, unknown>
  const post = scope[binding] as ((message: string) => void) | undefined
  delete scope[binding]
  if (!post || window !== window.top || location.origin !== pageOrigin) return

  const handlers = new Map<string, ((event: unknown, ...data: unknown[]) => void)[]>()
  const send = (channel: string, ...data: unknown[]) => post(JSON.stringify([channel, ...data]))
  const messenger = {
    send,
    on(channel: string, handler: (event: unknown, ...data: unknown[]) => void) {
      handlers.set(channel, [...(handlers.get(channel) ?? []), handler])
    },
  }
  // The host's way in.
  Object.defineProperty(messenger, "receive", {
    value: (channel: string, ...data: unknown[]) => {
      for (const handler of handlers.get(channel) ?? []) handler({}, ...data)
    },
  })
  scope.hostMessenger = messenger
  scope.hostShell = { openExternal: (url: string) => send(openExternal, url) }

  // Moving a window fires no event, so the bounds also go along when the page ends.
  for (const event of ["resize", "pagehide"]) {
    addEventListener(event, () =>
      send("window-bounds", event, { x: screenX, y: screenY, width: outerWidth, height: outerHeight }),
    )
  }
}
