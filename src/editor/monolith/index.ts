import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { platformFlags } from "../../org/platform/flags"
import { GUARD } from "../caret"
import { isComposing } from "../content"
import { focusEdge } from "../core/caret-edges"
import "../core/editor-hooks"
import { repairGuardsOnAndroid } from "./android-guard-repair"
import { endWordAtObject } from "./delete-by-word"
import { keepCaretOut } from "./keep-caret-out"
import { Monolith } from "./monolith"
import {
  addOuterGuards,
  guardComposedWord,
  removeSelectedObjects,
  renderMonolith,
  repairGuards,
} from "./render-monolith"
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

    hooks.before("caret:move", value => {
      // The caret is worked out when it is read. An input method may show its own in front of the word that it makes.
      if (Monolith.from(focusEdge) && !isComposing() && value.caret) keepCaretOut(value.caret)
    })
    hooks.before("editor:key-down", ({ event }) => stepOverGuards(event))
    hooks.before("editor:beforeinput", endWordAtObject)
    hooks.before("editor:beforeinput", removeSelectedObjects)
    hooks.before("editor:input", ({ editor, composition }) => {
      // An input method keeps its own idea of the text until the word is done.
      if (!composition) repairGuards(editor.root)
    })
    // Android's keyboards also compose words that are only near the caret.
    if (!platformFlags.android) hooks.before("editor:compositionstart", guardComposedWord)
    hooks.before("editor:compositionend", ({ editor }) => repairGuards(editor.root))
    hooks.before("monolith:inject", ({ node }) => {
      if (node.attr("contenteditable") === "false") node.symbol?.maybe.prev.ensure(GUARD)
    })

    if (platformFlags.android) repairGuardsOnAndroid()
  },
}

export default monolithProvider
