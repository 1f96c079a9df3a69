export { pressEnter } from "./content/enter"
export { pressBackspace } from "./content/merge"
export { contentKeyBindings, itemFromKeyboardEvent } from "./content/table"
export { copyMirrorsOfSelectedItems } from "./page/selection-keys"

import "./page/table"
