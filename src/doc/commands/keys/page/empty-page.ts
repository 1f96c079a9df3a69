import { letTypingJoinNewestStep } from "../../../../editor/content"
import { getAppState } from "../../../../org/state/store"
import { hasVisibleChildren } from "../../../classes/item-visibility"
import { addItemToTopOfSelected } from "../../items"
import { entersText } from "../../shortcuts"

/** When every item has been deleted, typing or pasting makes a new one: the home page has no title to take the text. */
export function installEmptyPageKeys(): void {
  window.addEventListener("keydown", event => {
    if (document.activeElement !== document.body || event.defaultPrevented) return
    if (event.key !== "Enter" && !entersText(event)) return
    const zoomed = getAppState().currentItem
    if (!zoomed || hasVisibleChildren(zoomed) || !addItemToTopOfSelected()) return
    // The browser gives any other key to the new item, which has the focus by now.
    if (event.key === "Enter") event.preventDefault()
    else letTypingJoinNewestStep()
  })
}
