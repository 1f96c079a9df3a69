/*
 * Registers a provider that adds link rules to the editor's stylesheet and installs the click
 * handling for links, plus the status line where the layout isn't mobile.
 */
import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import "../../core/editor-hooks"
import { installLinkClicks } from "./link-clicks"
import { addLinkStyles } from "./link-styles"
import { installStatusLine } from "./status-line"

export { Hyperlink } from "./hyperlink"

/** Links in names and notes: their look, and what a click on them does. */
const linksProvider: Provider = {
  name: "editor/links",

  register() {
    hooks.middleware("editor:css", (value, next) => {
      // Its result isn't used: it works on value.rules itself, before next hands the same value
      // on.
      addLinkStyles(value.rules, value.theme)
      return next(value)
    })
    installLinkClicks()
    if (!platformFlags.mobileLayout) installStatusLine()
  },
}

export default linksProvider
