import { useEffect } from "react"
import type { SpanSet } from "../../doc/text/span-set"
import type { Editor } from "../core/editor"

/** What happens in an edited name or note, told to popups and other features. */
export type Signal =
  | { signal: "Edit"; editor: Editor }
  | { signal: "CaretMove"; editor: Editor }
  | { signal: "SelectionEnd"; editor: Editor }
  | { signal: "Hover"; editor: Editor; spans: SpanSet; target: Node }
  | { signal: "KeyDown"; editor: Editor; shortcut: string | null }
  | { signal: "Blur" }
  | { signal: "MouseLeave" }
  | { signal: "Click" }

/** Has a method such as `respondToEdit` for each signal that it wants. A key that it answers true to goes no further. */
export type Responder = { [S in Signal as `respondTo${S["signal"]}`]?: (signal: S) => unknown }

/** Adds a member to a list. The answer takes it out again. */
export function enlist<T>(list: T[], member: T): () => void {
  list.push(member)
  return () => {
    const index = list.indexOf(member)
    if (index >= 0) list.splice(index, 1)
  }
}

const responders: Responder[] = []

export const Responders = {
  responders,

  register: (responder: Responder): (() => void) => enlist(responders, responder),

  /** Inside a component: while it is shown. */
  use(responder: Responder | (() => Responder)): void {
    // A responder is chosen once, when the component mounts
    useEffect(() => Responders.register(typeof responder === "function" ? responder() : responder), [])
  },

  /** Offers the signal to everybody. True when someone answered true. */
  send(signal: Signal): boolean {
    const method = `respondTo${signal.signal}` as const
    // The types can't tell that the method fits the signal.
    const given = (signal.signal === "Blur" ? [] : [signal]) as [never]
    return [...responders].map(responder => responder[method]?.(...given)).includes(true)
  },
}
