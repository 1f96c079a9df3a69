import type { ReactorEvents } from "./keys"

type Event = keyof ReactorEvents & string
type SubjectOf<E> = E extends `${infer S}/${string}` ? S : never
type VerbOf<E, S extends string> = E extends `${S}/${infer V}` ? V : never
type PayloadOf<K extends string> = K extends Event ? ReactorEvents[K] : never

export type ReactorHandlers = {
  [S in SubjectOf<Event>]?: { [V in VerbOf<Event, S>]?: (payload: PayloadOf<`${S}/${V}`>) => void }
}

export interface ReactorPlugin {
  active?(): boolean
  reactor: ReactorHandlers
}

/** Notifications by subject and verb. Handlers may fill the payload: lists are collected this way. */
export class Reactor {
  private readonly plugins: ReactorPlugin[] = []

  plug(plugin: ReactorPlugin): void {
    this.plugins.push(plugin)
  }

  fire<S extends SubjectOf<Event>, V extends VerbOf<Event, S>>(
    subject: S,
    verb: V,
    payload: PayloadOf<`${S}/${V}`>,
  ): PayloadOf<`${S}/${V}`> {
    for (const plugin of this.plugins) {
      const handlers = plugin.reactor[subject] as Record<string, ((payload: unknown) => void) | undefined> | undefined
      if (!handlers?.[verb]) continue
      if (plugin.active && !plugin.active()) continue
      handlers[verb](payload)
    }
    return payload
  }
}
