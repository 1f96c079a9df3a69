/*
 * Event keys have the form subject/verb, and the types and the dispatch split them alike. `plug`
 * files a plug-in under each subject it names; `fire` walks that subject's list in plugging order
 * and runs the handlers for the verb. One payload object passes through all of them and is
 * returned, so later handlers see what earlier ones put in.
 */
import { reportFailure } from "./guard"
import type { ReactorEvents } from "./keys"

type Event = keyof ReactorEvents & string
type SubjectOf<E> = E extends `${infer S}/${string}` ? S : never
type VerbOf<E, S extends string> = E extends `${S}/${infer V}` ? V : never
type PayloadOf<K extends string> = K extends Event ? ReactorEvents[K] : never

type ReactorHandlers = {
  [S in SubjectOf<Event>]?: { [V in VerbOf<Event, S>]?: (payload: PayloadOf<`${S}/${V}`>) => void }
}

export interface ReactorPlugin {
  active?(): boolean
  reactor: ReactorHandlers
}

/** Notifications by subject and verb. Handlers may fill the payload: lists are collected this way. */
export class Reactor {
  private readonly pluginsBySubject = new Map<string, ReactorPlugin[]>()
  private readonly guarded = new Set<string>()

  /** For events that are fired while the outline is drawn: a handler that throws is reported and skipped. */
  guard(subject: SubjectOf<Event>): void {
    this.guarded.add(subject)
  }

  plug(plugin: ReactorPlugin): void {
    for (const subject of Object.keys(plugin.reactor)) {
      // A new array replaces the old one, so plugging during a `fire` leaves the list being walked
      // as it was. A plug-in plugged twice is heard twice.
      this.pluginsBySubject.set(subject, [...(this.pluginsBySubject.get(subject) ?? []), plugin])
    }
  }

  fire<S extends SubjectOf<Event>, V extends VerbOf<Event, S>>(
    subject: S,
    verb: V,
    payload: PayloadOf<`${S}/${V}`>,
  ): PayloadOf<`${S}/${V}`> {
    for (const plugin of this.pluginsBySubject.get(subject) ?? []) {
      const handlers = plugin.reactor[subject] as Record<string, ((payload: unknown) => void) | undefined> | undefined
      if (!handlers?.[verb]) continue
      try {
        if (!plugin.active || plugin.active()) handlers[verb](payload)
      } catch (error) {
        // For an unguarded subject the error leaves `fire`, and plug-ins further down the list
        // aren't called. An error from `active()` takes the same path.
        if (!this.guarded.has(subject)) throw error
        reportFailure(handlers[verb], `${subject}/${verb}`, error)
      }
    }
    return payload
  }
}
