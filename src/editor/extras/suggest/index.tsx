import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"
import type { PopupRecord } from "../../../org/poppy/popup-store"
import { SuggestInput, type SuggestOptions } from "./suggest-input"
import { SuggestMenu } from "./suggest-menu"

export type { SuggestGroup, SuggestOption, SuggestOptions } from "./suggest-input"

declare module "../../../metal/keys" {
  interface Services {
    suggest: Suggest
  }
}

/** Stands early in the provider list: while an input is armed, later features get neither its keys nor its text. */
const suggestProvider: Provider = {
  name: "editor/suggest",

  register(app) {
    const suggest = new Suggest()
    app.resolver("suggest", () => suggest)
    hooks.plug({
      "editor:input": (input, next) => (suggest.ui?.handleInput(input) ? undefined : next(input)),
      "editor:key-down": (value, next) => (suggest.ui?.handleKey(value.event) ? undefined : next(value)),
      "editor:render": (value, next) => (suggest.ui?.isEditedIn(value.editor) ? undefined : next(value)),
      // The last input of a composition comes before its end.
      "editor:compositionend"(value, next) {
        next(value)
        suggest.ui?.searchAgain()
      },
    })
    hooks.before("caret:move", value => suggest.ui?.followCaret(value.caret))
    // A paste redraws the text, which an armed input would prevent.
    hooks.before("editor:paste", () => suggest.ui?.disarm("Suggest: Text is pasted, disarming..."))
  },
}

export default suggestProvider

/** What can become an input: a `DomNode`, or the `TextSymbol` that was just typed. */
type InputSource = { replace(node: Node): unknown } & ({ textContent: string | null } | { range: Range })

/** The service "suggest": turns typed text into an input with a menu of options under it. One is armed at a time. */
export class Suggest {
  /** The armed input; undefined while idle. */
  ui: SuggestInput | undefined
  popped: PopupRecord | undefined

  for(source: InputSource, opts: SuggestOptions): void {
    const text = document.createTextNode(("range" in source ? String(source) : source.textContent) || opts.prefix)
    const span = document.createElement("span")
    if (opts.input) span.className = opts.input.className
    span.append(text)
    source.replace(span)
    window.getSelection()?.collapse(text, text.length)
    this.ui?.disarm("Suggest: Another input is armed, disarming...")

    const input = new SuggestInput(span, opts, () => {
      this.popped?.unpop()
      this.popped = undefined
      this.ui = undefined
    })
    this.ui = input
    this.popped = ioc("popups")
      .pop(() => <SuggestMenu input={input} />)
      .at(span)
  }
}
