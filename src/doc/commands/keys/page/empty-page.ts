import { getAppState } from "../../../../org/state/store"
import { hasVisibleChildren } from "../../../classes/item-visibility"
import { addItemToTopOfSelected } from "../../items"
import { entersText } from "../../shortcuts"

/** Whoever has deleted every item goes on by typing or pasting. The home page has no title that could take it. */
export function installEmptyPageKeys(): void {
  window.addEventListener("keydown", event => {
    if (document.activeElement !== document.body || event.defaultPrevented) return
    if (event.key !== "Enter" && !entersText(event)) return
    const zoomed = getAppState().currentItem
    if (!zoomed || hasVisibleChildren(zoomed) || !addItemToTopOfSelected()) return
    // The browser gives any other key to the new item, which has the focus by now.
    if (event.key === "Enter") event.preventDefault()
  })
}
