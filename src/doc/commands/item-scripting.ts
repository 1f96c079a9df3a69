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
    item: typeof scripting
  }
}

const itemScriptingProvider: Provider = {
  name: "doc/item-scripting",

  register(app) {
    app.resolver("item", () => scripting)
  },
}

export default itemScriptingProvider

/** Markup replaces what the item has, an insertion goes into it. */
interface ItemContent {
  name?: string | Insertion
  note?: string | Insertion
}

/** Scripts the outline without knowing trees, references or commands. Each change is one undo step. */
const scripting = {
  get root(): Item {
    return getMainProjectTree().getRootProject()
  },

  get zoomed(): Item | null {
    return getAppState().currentItem
  },

  zoom(item: Item): void {
    void zoomTo(item.projectReference)
  },

  /** Adds a child to the zoomed item; nothing when that takes none. */
  add({ content }: { content?: ItemContent } = {}): Item | undefined {
    return ioc("undo").batch.sync(() => {
      const { zoomed } = scripting
      const child = zoomed && view.addChild(zoomed.projectReference, zoomed.children.length)?.getItem()
      if (child && content) scripting.edit(child, content)
      return child ?? undefined
    })
  },

  edit(item: Item, { name, note }: ItemContent): void {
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
