import { editsName } from "../../editor/content"
import { hooks } from "../../metal/registries"
import { iconShapes } from "../../org/kit/icons/icon-shapes"
import { cssClass } from "../../org/kit/style/css-class"
import { onTap } from "../screen/pointer/tap"

const EXPANDED = "expandedNote"
const BAR = "closeExpandedNote"

/**
 * A long note stays open after it was edited, until its bar is tapped. If it closed with the blur, the row that the
 * finger has just chosen would jump away from under it.
 */
export function followNoteFocus(): void {
  for (const hook of ["editor:focus", "editor:blur"] as const) {
    hooks.middleware(hook, ({ editor }, next) => {
      if (!editsName(editor.root)) expandIfLong(editor.root)
      return next()
    })
  }
}

export function installExpandedNoteCloser(): void {
  onTap(`.${BAR}`, function (event) {
    // The click would hit whatever moves into the bar's place.
    if (event.cancelable) event.preventDefault()
    const container = this.parentElement
    container?.querySelector<HTMLElement>(".content")?.blur()
    container?.classList.remove(EXPANDED)
    this.remove()
  })
}

function expandIfLong(note: HTMLElement) {
  const container = note.parentElement
  // A title's note always shows in full.
  if (!container?.matches(".project:not(.root) > .notes")) return
  container.classList.add(EXPANDED)
  const isLong = note.offsetHeight > 1.5 * Number.parseFloat(getComputedStyle(note).lineHeight)
  container.classList.toggle(EXPANDED, isLong)
  const bar = container.querySelector(`.${BAR}`)
  if (!isLong) bar?.remove()
  else if (!bar) note.after(makeBar())
}

function makeBar(): HTMLElement {
  const bar = document.createElement("div")
  bar.className = cssClass({ padding: "10px 0", [`:not(.${EXPANDED}) > &`]: { display: "none" } }, BAR)
  bar.role = "button"
  bar.innerHTML = `${iconShapes["chevron-up"][1]} collapse`
  bar.firstElementChild!.classList.add("closeNoteChrevron")
  return bar
}
