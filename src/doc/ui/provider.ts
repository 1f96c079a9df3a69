import type { Provider } from "../../metal/app"
import { hooks, ioc, reactor } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import { parentIsBoard } from "../classes/boards"
import { ExpandCollapseAction } from "./children/expand-collapse-action"
import { RowWindow, revealRow } from "./window"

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
      if (parentIsBoard(value.item) && !search.isSearchActive()) value.item.isExpanded = true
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
