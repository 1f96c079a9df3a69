/**
 * A seam towards code of an upper layer: its owner binds the members in its provider's `register`.
 *
 * Until then a member answers as its neutral function does, so the layers below run and are tested alone.
 */
export type Port<T extends object> = T & { bind(members: Partial<T>): void }

export function definePort<T extends object>(name: string, neutral: T): Port<T> {
  const port = { ...neutral } as Port<T>
  Object.defineProperty(port, "bind", {
    value(members: Partial<T>) {
      for (const member of Object.keys(members)) {
        if (!(member in neutral)) throw new Error(`Port '${name}' has no member '${member}'`)
      }
      Object.assign(port, members)
    },
  })
  return port
}
