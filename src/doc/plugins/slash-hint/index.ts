import type { Provider } from "../../../metal/app"
import { appConfig, ioc, uiDecorators } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { isFeatureOn } from "../../features/feature"

/** An empty item tells of the slash menu, until the user has opened it once. */
const slashHintProvider: Provider = {
  name: "doc/plugins/slash-hint",

  register() {
    uiDecorators.decorate("item:placeholder", (item, next) => (showsHint(item) ? 'Type "/" for commands' : next()))
  },
}

export default slashHintProvider

// Every row asks, and `focused` searches the page: it comes last.
const showsHint = (item: Item) =>
  item.name === "" &&
  ioc.maybe("slash")?.discovered === false &&
  appConfig("slash")?.hint !== false &&
  isFeatureOn("slash-command") &&
  !item.isReadOnly() &&
  item.focused
