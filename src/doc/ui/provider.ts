import type { Provider } from "../../metal/app"
import { hooks, ioc, reactor } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import { parentIsBoard } from "../classes/boards"
import { isCommentContainer } from "../classes/comment-container"
import type { Item } from "../classes/item"
import { findOnPage } from "../classes/item-visibility"
import { watchingMirrors } from "../classes/mirrors/watching"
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
        ItemOperation: { gotFirstChildren: ({ parents }) => showFirstChildren(parents) },
      },
    })

    // Enter in the title of a column makes its first card, which must show.
    hooks.middleware("item:create-after?", (value, next) => {
      if (parentIsBoard(value.item) && !search.isSearchActive()) value.item.isExpanded = true
      return next(value)
    })
  },
}

export default outlineViewProvider

/** Opens the rows on the page that have got their first children: what others have moved there stays in sight. */
function showFirstChildren(changed: Item[]) {
  // Comments alone don't open what they are made on.
  const parents = changed.filter(({ ch }) => ch.some(child => !isCommentContainer(child)))
  const mirrors = [...watchingMirrors].filter(mirror => parents.includes(mirror.toDestination()))
  const rows = [...parents.map(item => item.toViewable()), ...mirrors.map(mirror => mirror.asHeld)]
  for (const row of rows.toSorted((a, b) => a.level - b.level)) {
    if (!findOnPage()(row)) continue
    row.projectTree?.expansion.showFirstChildren(row.id)
    row.markChanged()
  }
}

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
