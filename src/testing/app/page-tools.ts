/*
 * Gives tests a handle on the running page: they lay out an outline in it, set folding, zoom and
 * caret, and read the result back as the same kind of tree. Written items and the page's own items
 * are walked side by side and matched by position, so `place` needs the outline that `replace` has
 * created from the same list. What reads or checks the page first ends the pause after typing, so
 * that the newest letters count. The functions share no state but the page itself.
 */
import type { WrittenItem } from "./outline-text"

export interface PageTools {
  replace(items: WrittenItem[]): void
  place(items: WrittenItem[]): Promise<void>
  read(): WrittenItem[]
  findMistakes(): string[]
  idOf(name: string): string
  sent(): Promise<void>
}

/**
 * What tests do inside the page. It runs there as text, so it uses nothing of this file's surroundings; the page's
 * model is reached through the editors that hang on its rows.
 */
export function installPageTools(): void {
  const scope = globalThis as any
  // Zero-width characters count neither as places of the caret nor as differences between a stored
  // and a shown text.
  const emptyCharacters = /[\u200b\ufeff]/g

  // Looked up at each call and reached through the first text on the page, so at least one row
  // must be drawn.
  const root = () => document.querySelector<any>(".page .content").editor.item.projectTree.rootProject
  /** Ends the pause after typing early. Without anything typed this would only empty the steps of redo. */
  const saveTyped = () => {
    if ((document.activeElement as any)?.editor?.item?.unsaved) scope.ioc("undo").batch.sync(() => {})
  }
  const pause = (time = 0) => new Promise(resolve => setTimeout(resolve, time))

  // `pushState` fires no event of its own, so the page learns of the new address by the `popstate`
  // sent here. An address that is already open is left alone, which adds no step to the history.
  const go = (address: string) => {
    if (location.href === new URL(address, location.href).href) return
    history.pushState(null, "", address)
    dispatchEvent(new PopStateEvent("popstate"))
  }

  // `:scope >` keeps the search at the item's own row; without it the texts of its children, which
  // lie inside the same element, could match.
  const contentOf = (item: any, field: string): HTMLElement | undefined =>
    item.projectElement?.querySelector(`:scope > ${field === "name" ? ".name" : ".notes"} .content`)

  /** The place in the text's nodes that a number of characters reaches. */
  const pointAt = (content: Element, offset: number): [Node, number] => {
    // With the text nodes "ab" and "cd", 3 leaves 1 after the first node and gives the second at
    // 1, while 2 stays at the end of the first. Too large a number ends behind the last text, and
    // a content without text gives the element itself.
    const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
    let left = offset
    let last: Node | undefined
    while (walker.nextNode()) {
      last = walker.currentNode
      const { length } = last.textContent!
      if (left <= length) return [last, left]
      left -= length
    }
    return last ? [last, last.textContent!.length] : [content, 0]
  }

  // The way back from `pointAt`: the text between the start and the point is flattened, so nested
  // formats don't matter.
  const offsetOf = (content: Element, node: Node, offset: number) => {
    const range = document.createRange()
    range.selectNodeContents(content)
    range.setEnd(node, offset)
    return range.toString().replace(emptyCharacters, "").length
  }

  // Goes from parents to children. Both trees must have the same shape, since an entry without its
  // counterpart fails here.
  const eachPair = (written: WrittenItem[], items: any[], action: (written: WrittenItem, item: any) => void) => {
    written.forEach((entry, index) => {
      action(entry, items[index])
      eachPair(entry.children, items[index].children, action)
    })
  }

  const tools: PageTools = {
    replace(items) {
      ;(document.activeElement as HTMLElement | null)?.blur()
      go("/")
      const top = root()
      // Outside a batch, so that undo never comes back to the outline of an earlier case. The page warns of that.
      const { warn } = console
      console.warn = () => {}
      // One by one: an item may take its mirrors along.
      while (top.ch.length) top.ch.at(-1).applyLocalDelete()
      // Spreading an empty note or `false` adds nothing, so such an item gets neither `no` nor
      // `cp`.
      const toRecord = ({ name, note, completed, children }: WrittenItem): object => ({
        nm: name,
        ...(note && { no: note }),
        ...(completed && { cp: 1 }),
        ch: children.map(toRecord),
      })
      top.projectTree.applyLocalBulkCreateChildren(top, 0, items.map(toRecord))
      console.warn = warn
      // The records don't carry the folding, so it is set once the items exist. Items without
      // children are passed over, as `read` never calls them collapsed.
      eachPair(items, top.children, ({ collapsed, children }, item) => {
        if (children.length) item.isExpanded = !collapsed
      })
    },

    async place(items) {
      // The case before may have ended far down, where the first rows aren't drawn.
      scrollTo(0, 0)
      // The browser sends its own scroll event later, with a frame; this one reaches the listeners
      // at once.
      dispatchEvent(new Event("scroll"))
      await pause()
      const folded: Promise<void>[] = []
      eachPair(items, root().children, ({ collapsed, children }, item) => {
        // An open item that should be open has `true` against `false`: the two differ, and nothing
        // is left to do.
        if (!children.length || item.isExpanded !== collapsed) return
        folded.push(
          scope
            .ioc(`ui:item:${collapsed ? "collapse" : "expand"}`)(item)
            .performWithAnimation(),
        )
      })
      await Promise.all(folded)
      eachPair(items, root().children, ({ zoomed }, item) => {
        if (zoomed) go(item.url)
      })
      await pause()
      // Kept until the walk is over, so that the focus moves once. If several items have a caret,
      // the last one counts.
      let caret: (() => void) | undefined
      eachPair(items, root().children, (written, item) => {
        if (!written.caret) return
        const { in: field, anchor, focus } = written.caret
        caret = () => {
          const content = contentOf(item, field)
          if (!content) throw new Error(`There is no ${field} on the page for ${item.nm}`)
          // On a touch screen a text becomes editable only when it is tapped.
          if (!content.hasAttribute("contenteditable")) content.setAttribute("contenteditable", "true")
          content.focus()
          // The anchor goes first, which keeps the direction of a selection made backwards.
          getSelection()!.setBaseAndExtent(...pointAt(content, anchor), ...pointAt(content, focus))
        }
      })
      if (caret) caret()
      else (document.activeElement as HTMLElement | null)?.blur()
      await pause()
    },

    read() {
      saveTyped()
      const active = document.activeElement as any
      const focused = active?.classList.contains("content") ? active : undefined
      const zoomed = document.querySelector<any>(".page .project.root .content")?.editor.item
      const read = (item: any): WrittenItem => {
        const { name, note, cp, children } = item
        const entry: WrittenItem = {
          name,
          note,
          completed: cp !== undefined,
          collapsed: children.length > 0 && !item.isExpanded,
          zoomed: item.id === zoomed?.id,
          selected: Boolean(document.querySelector(`[projectid="${item.id}"].addedToSelection`)),
          children: children.map(read),
        }
        const selection = getSelection()
        if (focused?.editor?.item.id === item.id && selection?.anchorNode) {
          entry.caret = {
            in: focused.parentElement.classList.contains("name") ? "name" : "note",
            anchor: offsetOf(focused, selection.anchorNode, selection.anchorOffset),
            focus: offsetOf(focused, selection.focusNode!, selection.focusOffset),
          }
        }
        return entry
      }
      return root().children.map(read)
    },

    findMistakes() {
      saveTyped()
      /** One entry for each character: it and its formats. */
      const characters = (node: Node, formats = ""): string[] => {
        // "x<b>y</b>" becomes "x" and "yb". Formats are added from the outside in, so bold within
        // italics differs from italics within bold.
        if (node instanceof Text) return [...node.data.replace(emptyCharacters, "")].map(sign => sign + formats)
        const name = node.nodeName.toLowerCase()
        const own = ["b", "i", "u", "s"].includes(name) ? formats + name : formats
        return [...node.childNodes].flatMap(child => characters(child, own))
      }
      const mistakes: string[] = []
      for (const content of document.querySelectorAll<any>(".page .content")) {
        const item = content.editor?.item
        if (!item || (item.isRoot && !item.isSharedRoot)) continue
        const isName = content.parentElement.classList.contains("name")
        // A template parses the markup without drawing it, and the browser's own parser evens out
        // ways of writing that mean the same.
        const stored = document.createElement("template")
        stored.innerHTML = isName ? item.name : item.note
        const [wanted, shown] = [characters(stored.content), characters(content)]
        if (wanted.join() !== shown.join()) mistakes.push(`${content.innerHTML} is stored as ${stored.innerHTML}`)
      }
      const ids = [...document.querySelectorAll(".page .project")].map(row => row.getAttribute("projectid"))
      if (new Set(ids).size < ids.length) mistakes.push("An item has two rows")
      return mistakes
    },

    idOf(name) {
      const waiting = [...root().children]
      // Later siblings come first, and an item comes before its children; this decides which of
      // several items with one name is found.
      for (let item = waiting.pop(); item; item = waiting.pop()) {
        if (item.name === name) return item.id
        waiting.push(...item.children)
      }
      throw new Error(`No item is named ${name}`)
    },

    async sent() {
      saveTyped()
      scope.apphooks.saveImmediately()
      // There is no limit here: while the page keeps unsaved changes, this goes on waiting.
      while (scope.apphooks.haveUnsavedChanges()) await pause(5)
    },
  }
  scope.pageTools = tools
}
