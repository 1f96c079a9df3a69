import type { Provider } from "../../metal/app"
import { getCurrentItem } from "../lookups/current-item"
import type { Item } from "./item"

declare module "../../metal/keys" {
  interface Services {
    layouts: LayoutRegistry
  }
}

/** The layouts in which an item may show its children. Exclusive ones take the whole page, so they don't nest. */
export class LayoutRegistry {
  private readonly exclusive = new Set<string>()

  /** Once exclusive, a layout stays so. */
  add(name: string, exclusive = false): void {
    if (exclusive) this.exclusive.add(name)
  }

  /** Whether the item may show its children in the layout now. */
  canRender(name: string, item: Item): boolean {
    if (!this.exclusive.has(name)) return true
    if (item.layoutMode !== name) return false
    const currentId = getCurrentItem()?.id
    for (let above: Item | null = item; above; above = above.parent) {
      if (above !== item && above.layoutMode && this.exclusive.has(above.layoutMode)) return false
      if (above.id === currentId) return true
    }
    return false
  }
}

const layoutsProvider: Provider = {
  name: "doc/layouts",
  register(app) {
    app.resolver("layouts", () => new LayoutRegistry())
  },
}

export default layoutsProvider
