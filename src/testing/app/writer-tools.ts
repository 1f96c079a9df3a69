/** A text that may have the caret: the ids of its item, or of the one that it mirrors, and of all items around it. */
export interface Place {
  path: string[]
  name: string
}

export interface WriterTools {
  caret(): (Place & { isAtEnd: boolean; isNote: boolean }) | undefined
  /** What has the focus. */
  focus(): { isElsewhere: boolean; description: string }
  /** The names and notes of all items by their ids, with what is being typed. */
  texts(): Record<string, string>
  /** The rows in sight, and for each the point right behind its text. */
  rows(): { id: string; x: number; y: number; bullet?: { x: number; y: number } }[]
  pressed: Place | undefined
}

/**
 * What a test of writing asks the page. It runs there as text, as `installPageTools` does, but never saves what is being
 * typed: the pauses after which the page does that by itself are part of the test.
 */
export function installWriterTools(): void {
  const scope = globalThis as any
  const plain = (markup: string) => {
    const template = document.createElement("template")
    template.innerHTML = markup
    return template.content.textContent!
  }
  const placeOf = (content: any): Place | undefined => {
    let item = content?.editor?.item
    if (!item) return undefined
    const { name } = item
    const path: string[] = []
    for (; item; item = item.parent) path.push(item.toDestination().id)
    return { path, name }
  }
  // A text that may only be read takes the caret, too.
  const isWritable = (content: any) => content.isContentEditable && content.editor?.item?.isReadOnly() === false
  const isName = (content: Element) => content.parentElement!.classList.contains("name")

  const tools: WriterTools = {
    pressed: undefined,

    caret() {
      const content = document.activeElement!
      const place = isWritable(content) ? placeOf(content) : undefined
      const selection = getSelection()!
      if (!place || !selection.rangeCount) return undefined
      const rest = document.createRange()
      rest.selectNodeContents(content)
      rest.setStart(selection.focusNode!, selection.focusOffset)
      return { ...place, isAtEnd: !rest.toString().replace(/[\s\u200b\ufeff]/g, ""), isNote: !isName(content) }
    },

    focus() {
      const active = document.activeElement!
      return {
        isElsewhere: active !== document.body && !isWritable(active),
        description: `${active.outerHTML.slice(0, 200)} at ${location.href}`,
      }
    },

    texts() {
      const texts: Record<string, string> = {}
      const typed = document.activeElement as any
      const waiting = [scope.ioc("item").root]
      for (let item = waiting.pop(); item; item = waiting.pop()) {
        if (item.isMirror()) continue
        texts[item.toDestination().id] = `${plain(item.name)}\n${plain(item.note)}`
        waiting.push(...item.children)
      }
      const item = typed?.editor?.item
      const id = item?.toDestination().id
      if (item?.unsaved && id in texts) {
        const fields = [plain(item.name), plain(item.note)]
        fields[isName(typed) ? 0 : 1] = typed.textContent
        texts[id] = fields.join("\n")
      }
      return texts
    },

    rows() {
      const rows: ReturnType<WriterTools["rows"]> = []
      for (const content of document.querySelectorAll<any>(".page .name > .content")) {
        const range = document.createRange()
        range.selectNodeContents(content)
        const end = [...range.getClientRects()].at(-1) ?? content.getBoundingClientRect()
        const [x, y] = [end.right + 3, (end.top + end.bottom) / 2]
        if (!isWritable(content) || document.elementFromPoint(x, y) !== content) continue
        const bullet = content.parentElement.querySelector(":scope > .bullet")?.getBoundingClientRect()
        rows.push({
          id: content.editor.item.toDestination().id,
          x,
          y,
          ...(bullet?.width && { bullet: { x: bullet.x + 9, y: bullet.y + 9 } }),
        })
      }
      return rows
    },
  }
  addEventListener(
    "mousedown",
    ({ target }) => {
      tools.pressed = placeOf((target as Element).closest(".content"))
    },
    true,
  )
  scope.writerTools = tools
}
