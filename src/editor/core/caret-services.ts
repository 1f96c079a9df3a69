import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { DomNode } from "../nodes"
import { Caret } from "./caret"
import "./editor-hooks"

/** Offers the caret to every feature and tells them when it moves. */
const caretServicesProvider: Provider = {
  name: "editor/core/caret-services",

  register(app) {
    app.resolver("caret", () => Caret)
    app.resolver("dom", () => node => DomNode.wrap(node))
    document.addEventListener("selectionchange", () => hooks("caret:move", moved, undefined))
  },
}

/** Every letter moves the caret, and hardly any feature needs to know where to. */
const moved = {
  get caret() {
    return Caret.current
  },
}

export default caretServicesProvider
