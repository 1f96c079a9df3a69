import type { Provider } from "../../metal/app"
import { ioc } from "../../metal/registries"
import { view } from "../../org/ports/view"
import { getAppState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { getMainProjectTree } from "../lookups/open-trees"
import type { ContentText, Insertion } from "../text/content-text"
import { zoomTo } from "./zoom"

declare module "../../metal/keys" {
  interface Services {
    item: ItemScripting
  }
}

/** Markup replaces what the item has, an insertion goes into it. */
export interface ItemContent {
  name?: string | Insertion
  note?: string | Insertion
}

/** Scripts the outline without knowing trees, references or commands. Each change is one undo step. */
export interface ItemScripting {
  readonly root: Item
  readonly zoomed: Item | null
  zoom(item: Item): void
  /** Adds a child to the zoomed item; nothing when that takes none. */
  add(options?: { content?: ItemContent }): Item | undefined
  edit(item: Item, content: ItemContent): void
}

const itemScriptingProvider: Provider = {
  name: "doc/item-scripting",

  register(app) {
    app.resolver("item", () => scripting)
  },
}

export default itemScriptingProvider

const scripting: ItemScripting = {
  get root() {
    return getMainProjectTree().getRootProject()
  },

  get zoomed() {
    return getAppState().currentItem
  },

  zoom(item) {
    zoomTo(item.projectReference)
  },

  add({ content } = {}) {
    return ioc("undo").batch.sync(() => {
      const { zoomed } = scripting
      const child = zoomed && view.addChild(zoomed.projectReference, zoomed.children.length)?.getItem()
      if (child && content) scripting.edit(child, content)
      return child ?? undefined
    })
  },

  edit(item, { name, note }) {
    ioc("undo").batch.sync(() =>
      item.applyLocalEdit(
        toMarkup(name, () => item.nameContentText),
        toMarkup(note, () => item.noteContentText),
      ),
    )
  },
}

function toMarkup(content: string | Insertion | undefined, present: () => ContentText): string | null {
  return typeof content === "object" ? present().insert(content).getText() : (content ?? null)
}
