import { useEffect, useRef } from "react"

let region: HTMLElement | undefined
let waiting: ReturnType<typeof setTimeout> | undefined

/**
 * Has a screen reader say a text. Menus move their selection while the focus stays in an editor, so nothing else tells
 * where the selection is.
 */
export function announce(text: string): void {
  const element = region?.isConnected ? region : openRegion()
  clearTimeout(waiting)
  // Readers hear changes only in a region that they know already.
  waiting = setTimeout(() => {
    element.textContent = text
  }, 100)
}

function openRegion(): HTMLElement {
  region = document.createElement("div")
  region.setAttribute("role", "status")
  region.style.cssText = "position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:nowrap"
  document.body.append(region)
  return region
}

/** A list may change several times for one letter. */
const SETTLING = 50

/**
 * Says the selected entry of a menu or list whose focus stays elsewhere: when another one is selected, and when the
 * selected one shows something else, as in a list that each letter filters. `find` answers nothing while no entry is to
 * be read.
 */
export function useSelectedAnnouncement(find: () => Element | false | null | undefined): void {
  const said = useRef<{ entry: Element; words: string }>(undefined)
  useEffect(() => {
    const entry = find()
    if (!entry) {
      said.current = undefined
      return
    }
    const say = () => {
      // A menu is measured before it shows, and has no words until then.
      if (getComputedStyle(entry).visibility === "hidden") {
        timer = setTimeout(say, SETTLING)
        return
      }
      const words = wordsOf(entry)
      if (words && (said.current?.entry !== entry || said.current.words !== words)) announce(words)
      said.current = { entry, words }
    }
    let timer = setTimeout(say, SETTLING)
    return () => clearTimeout(timer)
  })
}

/** With a pause between what stands in boxes of its own: a label and its shortcut would run into one word. */
function wordsOf(entry: Element): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only this one knows which texts stand apart.
  const text = entry.ariaLabel ?? (entry as HTMLElement).innerText
  const lines = text.split("\n").map(line => line.trim())
  return lines.filter(Boolean).join(", ")
}
