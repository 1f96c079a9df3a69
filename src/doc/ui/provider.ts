import type { Provider } from "../../metal/app"
import { ExpandCollapseAction } from "./children/expand-collapse-action"

/** Opening and closing items with motion, for commands and features. */
const outlineViewProvider: Provider = {
  name: "doc/ui",

  register(app) {
    app.resolver("ui:item:expand", () => item => new ExpandCollapseAction(item, "Expand"))
    app.resolver("ui:item:collapse", () => item => new ExpandCollapseAction(item, "Collapse"))
  },
}

export default outlineViewProvider
