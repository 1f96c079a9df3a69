import type { Provider } from "../../metal/app"
import { hooks, ioc, reactor } from "../../metal/registries"
import { shell } from "../../org/ports/shell"
import { parentIsBoard } from "../classes/boards"
import type { Item } from "../classes/item"
import { animateCollapse, animateExpand } from "../screen/motion"
import { rowOf } from "../screen/rows"
import { RowWindow, revealRow } from "./window"

declare module "../../metal/keys" {
  interface Services {
    "ui:item:expand": (item: Item) => ExpandCollapseAction
    "ui:item:collapse": (item: Item) => ExpandCollapseAction
  }
}

/** What commands and features ask of the rows on the page. */
const outlineViewProvider: Provider = {
  name: "doc/ui",

  register(app) {
    shell.bind({
      revealRow,
      notePlace: () => RowWindow.page?.notePlace(),
      showPlace: place => pageWindow()?.showPlace(place) ?? false,
    })
    app.resolver("ui:item:expand", () => item => new ExpandCollapseAction(item, "Expand"))
    app.resolver("ui:item:collapse", () => item => new ExpandCollapseAction(item, "Collapse"))

    // An item's type decides how all below it is drawn and counted.
    reactor.plug({
      reactor: {
        ProjectItem: {
          metadataChanged({ item, metadataPatches }) {
            if (!item.children.length || !metadataPatches.some(({ path }) => path[0] === "layoutMode")) return
            for (const shown of [item, ...ioc("mirrors-of")(item)]) {
              shown.forEachItemInSubtree(below => void below.identity.raiseVersion(), true)
            }
          },
        },
      },
    })

    // Enter in the title of a column makes its first card, which must show.
    hooks.middleware("item:create-after?", (value, next) => {
      if (parentIsBoard(value.item) && !value.item.areChildrenVisible) value.item.isExpanded = true
      return next(value)
    })
  },
}

export default outlineViewProvider

function pageWindow() {
  // Draws first, since another page may be due.
  shell.drawNow()
  return RowWindow.page
}

/** Opens or closes an item and lets its children slide. */
class ExpandCollapseAction {
  constructor(
    private readonly item: Item,
    private readonly methodName: "Expand" | "Collapse",
  ) {}

  async performWithAnimation(): Promise<void> {
    if (this.methodName === "Expand") {
      this.item.isExpanded = true
      return this.animate()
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
