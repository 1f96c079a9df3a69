import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { platformFlags } from "../../org/platform/flags"
import { GUARD } from "../caret"
import { focusEdge } from "../core/caret-edges"
import "../core/editor-hooks"
import { repairGuardsOnAndroid } from "./android-guard-repair"
import { keepCaretOut } from "./keep-caret-out"
import { Monolith } from "./monolith"
import { addOuterGuards, guardSelectedObject, renderMonolith, repairGuards } from "./render-monolith"
import { stepOverGuards } from "./step-over-guards"

export { Monolith }

/** Dates, mentions and the like: inline objects that the caret passes but never enters. */
const monolithProvider: Provider = {
  name: "editor/monolith",

  register() {
    hooks.middleware("monolith:render", ({ rootElName, contents }) => renderMonolith(rootElName, contents))

    hooks.middleware("attr-string:to-element", (value, next) => {
      const content = next(value) as DocumentFragment
      addOuterGuards(content)
      return content
    })

    hooks.middleware("attr-string:to-markup", (value, next) => (next(value) as string).replace(GUARD, ""))

    hooks.middleware("caret:move", (value, next) => {
      if (Monolith.from(focusEdge) && value.caret) keepCaretOut(value.caret)
      return next(value)
    })

    hooks.middleware("editor:key-down", (value, next) => {
      stepOverGuards(value.event)
      return next(value)
    })

    hooks.middleware("editor:input", (value, next) => {
      // An input method keeps its own idea of the text until the word is done.
      if (!value.composition) repairGuards(value.editor.root)
      return next(value)
    })

    hooks.middleware("editor:compositionstart", (value, next) => {
      guardSelectedObject()
      return next(value)
    })

    hooks.middleware("editor:compositionend", (value, next) => {
      repairGuards(value.editor.root)
      return next(value)
    })

    hooks.middleware("monolith:inject", (value, next) => {
      if (value.node.attr("contenteditable") === "false") value.node.symbol?.maybe.prev.ensure(GUARD)
      return next(value)
    })

    if (platformFlags.android) repairGuardsOnAndroid()
  },
}

export default monolithProvider
