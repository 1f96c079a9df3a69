import { getAppState } from "../../../../org/state/store"
import { hasVisibleChildren } from "../../../classes/item-visibility"
import { addItemToTopOfSelected } from "../../items"
import { shortcutFromEvent } from "../../shortcuts"

/** Whoever has deleted every item goes on by typing or pasting. The home page has no title that could take it. */
export function installEmptyPageKeys(): void {
  window.addEventListener("keydown", event => {
    if (document.activeElement !== document.body || event.defaultPrevented || !writes(event)) return
    const zoomed = getAppState().currentItem
    if (!zoomed || hasVisibleChildren(zoomed) || !addItemToTopOfSelected()) return
    // The browser gives any other key to the new item, which has the focus by now.
    if (event.key === "Enter") event.preventDefault()
  })
}

function writes(event: KeyboardEvent): boolean {
  const { key, altKey, ctrlKey, metaKey } = event
  if (!altKey && (ctrlKey || metaKey)) return /^(ctrl|meta)\+(shift\+)?v$/.test(shortcutFromEvent(event) ?? "")
  return key === "Enter" || (key.length === 1 && (!altKey || event.getModifierState("AltGraph")))
}
