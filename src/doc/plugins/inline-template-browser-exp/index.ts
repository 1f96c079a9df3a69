import type { Provider } from "../../../metal/app"
import { appConfig, hooks, ioc, reactor, uiDecorators } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { LeftBarMode } from "../../../org/state/app-state"
import { updateState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { getCurrentItem } from "../../lookups/current-item"
import { drawPrimaryNewButton } from "../../shell/left-bar/home-section"

/** An experiment: templates stand on the home page, and a new user sees the intro first. */
const inlineTemplateBrowserProvider: Provider = {
  name: "doc/plugins/inline-template-browser-exp",

  register() {
    hooks.before("app:init", () => {
      if (!isInExperiment()) return
      appConfig.set("tpl-browser.gallery", true)
      uiDecorators.decorate("left-bar:new-node-button", drawPrimaryNewButton)
      getCurrentItem()?.markChanged()
      updateState({ leftBarMode: LeftBarMode.AlwaysOpen })
    })
    reactor.plug({ active: isInExperiment, reactor: { User: { welcome } } })
  },
}

export default inlineTemplateBrowserProvider

const isInExperiment = () =>
  !platformFlags.mobileLayout && ioc("user").experiments.enabled("guide_g/yY0Wuh/inline-template-browser_exp5")

const firstItem = () => getCurrentItem()?.children[0]

function welcome() {
  appConfig.set("slash.hint", false)
  askUntilTyping()
  ioc.maybe("intro")?.show(focusFirstItem)
}

function focusFirstItem() {
  const item = firstItem()
  // The dialog gives the caret back before it has faded, and the user may be typing by now.
  if (item && !item.focused) item.focus()
}

function askUntilTyping() {
  const asking = new Set<Item>()
  let hasTyped = false
  uiDecorators.decorate("item:placeholder", (item, next) => {
    if (hasTyped || item.parent?.children[0] !== item || item.nameInPlainText) return next()
    asking.add(item)
    return "What's on your mind?"
  })
  // The row is on the page already, and has to be drawn again to show the question.
  firstItem()?.markChanged()
  void shell.rerenderApp()

  const stopAsking = () => {
    hasTyped = true
    // The editor hasn't read this input yet: rendering its row now would drop the character.
    for (const item of asking) if (!item.focused) item.markChanged()
  }
  document.addEventListener("input", stopAsking, { capture: true, once: true })
}
