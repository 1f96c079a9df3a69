export { pressEnter } from "./content/enter"
export { pressBackspace } from "./content/merge"
export { contentKeyBindings, itemFromKeyboardEvent } from "./content/table"
export { installEmptyPageKeys } from "./page/empty-page"
export { copyMirrorsOfSelectedItems } from "./page/selection-keys"

import "./page/table"
