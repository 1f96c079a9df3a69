import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import { parentIsBoard } from "../classes/boards"
import { ExpandCollapseAction } from "./children/expand-collapse-action"
import { PageWindow } from "./window"

/** What commands and features ask of the rows on the page. */
const outlineViewProvider: Provider = {
  name: "doc/ui",

  register(app) {
    shell.bind({
      revealRow: item => pageWindow()?.reveal(item),
      notePlace: () => PageWindow.current?.notePlace(),
      showPlace: place => pageWindow()?.showPlace(place) ?? false,
    })
    app.resolver("ui:item:expand", () => item => new ExpandCollapseAction(item, "Expand"))
    app.resolver("ui:item:collapse", () => item => new ExpandCollapseAction(item, "Collapse"))

    // Enter in the title of a column makes its first card, which must show.
    hooks.middleware("item:create-after?", (value, next) => {
      if (parentIsBoard(value.item) && !search.isSearchActive()) value.item.isExpanded = true
      return next(value)
    })
  },
}

export default outlineViewProvider

function pageWindow() {
  // Another page may be due.
  shell.drawNow()
  return PageWindow.current
}
