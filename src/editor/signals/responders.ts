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

type SignalOf<K extends Signal["signal"]> = Extract<Signal, { signal: K }>

export interface Responder {
  respondToEdit?(signal: SignalOf<"Edit">): unknown
  respondToCaretMove?(signal: SignalOf<"CaretMove">): unknown
  respondToSelectionEnd?(signal: SignalOf<"SelectionEnd">): unknown
  respondToHover?(signal: SignalOf<"Hover">): unknown
  /** True when the key is handled: it then goes no further. */
  respondToKeyDown?(signal: SignalOf<"KeyDown">): unknown
  respondToBlur?(): unknown
  respondToMouseLeave?(signal: SignalOf<"MouseLeave">): unknown
  respondToClick?(signal: SignalOf<"Click">): unknown
}

const responders: Responder[] = []

export const Responders = {
  responders,

  register(responder: Responder): () => void {
    responders.push(responder)
    return () => {
      const index = responders.indexOf(responder)
      if (index >= 0) responders.splice(index, 1)
    }
  },

  /** Inside a component: while it is shown. */
  use(responder: Responder | (() => Responder)): void {
    // A responder is chosen once, when the component mounts
    useEffect(() => Responders.register(typeof responder === "function" ? responder() : responder), [])
  },

  /** Offers the signal to everybody. True when someone answered true. */
  send(signal: Signal): boolean {
    if (responders.length === 0) return false
    const method = `respondTo${signal.signal}` as const
    let handled = false
    for (const responder of [...responders]) {
      const answer = (responder[method] as ((signal?: Signal) => unknown) | undefined)?.call(
        responder,
        ...(signal.signal === "Blur" ? [] : [signal]),
      )
      if (answer === true) handled = true
    }
    return handled
  },
}
