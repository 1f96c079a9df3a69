import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { animateCollapse, animateExpand } from "../../screen/motion"
import { rowOf } from "../../screen/rows"

/** Opens or closes an item and lets its children slide. */
export class ExpandCollapseAction {
  constructor(
    private readonly item: Item,
    private readonly methodName: "Expand" | "Collapse",
  ) {}

  async performWithAnimation(): Promise<void> {
    if (this.methodName === "Expand") {
      this.item.isExpanded = true
      void shell.rerenderApp()
      await this.animate()
      return
    }
    // The children are there until they have slid away.
    await animateCollapse(rowOf(this.item))
    this.item.isExpanded = false
    await shell.rerenderApp()
  }

  /** For callers that changed the item themselves. */
  async animate(): Promise<void> {
    if (this.methodName === "Expand") {
      // The children must be there to slide. They are drawn as the row is looked up.
      void shell.rerenderApp()
      await animateExpand(rowOf(this.item))
      return
    }
    await animateCollapse(this.item.projectElement)
    await shell.rerenderApp()
  }
}

declare module "../../../metal/keys" {
  interface Services {
    "ui:item:expand": (item: Item) => ExpandCollapseAction
    "ui:item:collapse": (item: Item) => ExpandCollapseAction
  }
}
