import type { Provider } from "../../metal/app"
import { shell } from "../../org/ports/shell"
import { ExpandCollapseAction } from "./children/expand-collapse-action"
import { revealRow } from "./window"

/** What commands and features ask of the rows on the page. */
const outlineViewProvider: Provider = {
  name: "doc/ui",

  register(app) {
    shell.bind({ revealRow })
    app.resolver("ui:item:expand", () => item => new ExpandCollapseAction(item, "Expand"))
    app.resolver("ui:item:collapse", () => item => new ExpandCollapseAction(item, "Collapse"))
  },
}

export default outlineViewProvider
