import { scrollRowsIntoView, setCaretInContent } from "../../../editor/caret"
import {
  blurFocusedContentOrInput,
  firstRowOf,
  getCurrentlyFocusedContent,
  ownFirstRowOf,
  writeOnIn,
} from "../../../editor/content"
import { getFont } from "../../../org/kit/style/font-metrics"
import { getTheme } from "../../../org/kit/style/themes"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { view, withoutHalfTyped } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import { isBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { labelOf } from "../../classes/shown-text"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { Offset } from "../../screen/motion"
import {
  animationsAreInProgress,
  cloneForCrossfade,
  crossfade,
  endMovements,
  moveBullets,
  prefersStillness,
  timings,
} from "../../screen/motion"
import { getProjectReferenceFromElement, nameContent, noteToEdit, type Row, rowOf } from "../../screen/rows"
import { getWrittenPlace } from "../caret"
import { Location, navigate, rememberViewState, savedViewState } from "../location"

export type ZoomFocus = "first_child" | "last_selected" | "keep"

/** Makes an item fill the page. Its name glides to the title while the rows around it fade. */
export async function zoomTo(target: Reference, focus: ZoomFocus = "first_child"): Promise<void> {
  // Ends a zoom that is still moving: the next one has to start from its goal.
  if (animationsAreInProgress()) await endMovements()
  await zoomFromHere(target, focus)
}

async function zoomFromHere(target: Reference, focus: ZoomFocus) {
  const current = Location.current?.toProjectReference() ?? getMainProjectTree().getRootProject().projectReference
  const targetItem = target.getItem()
  if (!targetItem || current.equals(target)) return

  const written = getWrittenPlace(withoutHalfTyped)
  rememberViewState()
  blurFocusedContentOrInput()

  const place = Location.current
  const unlessActed = view.beforeWait()
  const zoomingOut = current.isDescendantOf(target)
  const isBoardInvolved = [current.getItem(), targetItem].some(item => item && isBoard(item))
  const animated = !prefersStillness() && !platformFlags.mobileLayout && !isBoardInvolved
  if (zoomingOut) {
    navigate(target, null, false)
    if (focus === "last_selected") showRow(current)
    else window.scrollTo(0, 0)
  }
  const holder = animated && written ? holdFocus(targetItem) : undefined
  if (animated) await glide(zoomingOut ? current : target, zoomingOut ? target : current, zoomingOut)
  // By then the caret is in its row, if any takes it.
  queueMicrotask(() => holder?.remove())
  if (!zoomingOut) {
    // While the rows flew, the user may have chosen another place.
    if (Location.current !== place) return
    openWithCaret(target)
  }
  if (platformFlags.mobileLayout) return

  unlessActed(() => {
    const own = ownFirstRowOf(targetItem)
    if (own && (focus === "first_child" || current.getItem()?.isAncestor(own))) return writeOnIn(own)
    // A board's first columns may be scrolled away.
    const column = isBoard(targetItem) ? firstColumnBesideLeftBar() : null
    const next = column ?? rowToFocus(target, focus === "last_selected" ? current : written?.projectReference, focus)
    if (!next) return
    const wasFocused = written?.projectReference.equals(getProjectReferenceFromElement(next))
    const staysAtTop = focus !== "last_selected"
    const start = wasFocused ? written!.caret.start : 0
    const content = wasFocused && written!.contentType === "note" ? noteToEdit(next) : nameContent(next)
    setCaretInContent(content, start, start, staysAtTop ? "doNotScroll" : null)
    if (staysAtTop) window.scrollTo(0, 0)
  }, true)
}

/**
 * Has the focus while the rows move. Without it, screen readers leave the text, and take what is typed next as commands of
 * their own. So do extensions that steer the browser by letters, unless the element takes letters by its kind. Of a text
 * field, screen readers would say that it is read-only.
 */
function holdFocus(page: Item): HTMLElement {
  const holder = document.createElement("select")
  holder.role = "menuitem"
  holder.ariaLabel = labelOf(page)
  // Else it is called collapsed.
  holder.size = 2
  holder.style.cssText = "position:fixed;top:-99px"
  document.body.append(holder)
  holder.focus({ preventScroll: true })
  return holder
}

/** Keeps the caret in its row, if the user has begun to write in one that the new page shows as well. */
function openWithCaret(target: Reference) {
  const state = getCurrentlyFocusedContent() && view.saveClientViewState({ selectedProject: false })
  navigate(target, null, false)
  if (state) view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
}

/** Scrolls to the row of the page that the user leaves: to where it stood before, if he had come from here. */
function showRow(reference: Reference) {
  const place = savedViewState(Location.current)?.scrollPlace
  if (place) shell.showPlace(place)
  const item = reference.getItem()
  const name = item && nameContent(revealedRowOf(item))
  if (name) scrollRowsIntoView([name], "none")
}

function revealedRowOf(item: Item): Row | null {
  shell.drawNow()
  shell.revealRow(item)
  return rowOf(item)
}

function rowToFocus(target: Reference, other: Reference | undefined, focus: ZoomFocus): Row | null {
  const page = target.getItem()
  const first = focus === "first_child" && page ? (firstRowOf(page) ?? (page.isMainDocumentRoot ? null : page)) : null
  const item = first ?? other?.getItem()
  return item ? revealedRowOf(item) : null
}

/** The page shows both items: the one that was or will be the title, and the row that it came from or becomes. */
async function glide(deeper: Reference, shallower: Reference, zoomingOut: boolean): Promise<void> {
  const deeperItem = deeper.getItem()
  const shallowerItem = shallower.getItem()
  const deeperRow = deeperItem && rowOf(deeperItem)
  const shallowerRow = shallowerItem && rowOf(shallowerItem)
  if (!deeperRow || !shallowerRow) return
  const page = deeperRow.closest(".page")
  // Static rules under this class hide the guide lines and the add buttons while rows fly.
  page?.classList.add("zooming")
  try {
    await Promise.all([
      fadeNames(deeperRow, shallowerRow, zoomingOut),
      moveBullets(shallower, deeper, zoomOffset(deeperRow, shallowerRow), zoomingOut),
    ])
  } finally {
    page?.classList.remove("zooming")
  }
}

async function fadeNames(deeperRow: Row, shallowerRow: Row, zoomingOut: boolean): Promise<void> {
  const name = nameContent(deeperRow)
  const rowCopy = cloneForCrossfade(name)
  const titleCopy = cloneForCrossfade(nameContent(shallowerRow), titleLook(shallowerRow))
  if (!name || !rowCopy || !titleCopy) return
  titleCopy.element.innerHTML = rowCopy.element.innerHTML
  // The page that is left was, or will be, at its top.
  if (zoomingOut) {
    titleCopy.rect.y += window.scrollY
    rowCopy.rect.y -= window.scrollY
  }
  name.style.visibility = "hidden"
  try {
    await (zoomingOut ? crossfade(titleCopy, rowCopy, timings.zoom) : crossfade(rowCopy, titleCopy, timings.zoom))
  } finally {
    name.style.visibility = ""
  }
}

/** The title's own look can't be read off the page: at home it is there, but invisible. */
function titleLook(row: Row) {
  const { settings } = getAppState()
  const font = getFont(settings.font)
  return {
    fontSize: `${font.selectedNameFontSize}px`,
    lineHeight: `${font.selectedNameLineHeight}px`,
    fontWeight: "bold",
    width: `${row.offsetWidth}px`,
    color: getTheme(settings.theme).defaultFontColor,
  }
}

function firstColumnBesideLeftBar(): Row | null {
  shell.drawNow()
  const left = document.querySelector(".pageContainer")?.getBoundingClientRect().left ?? 0
  const columns = document.querySelectorAll<Row>(".project.root > .children > .project:not(.references)")
  return [...columns].find(column => column.getBoundingClientRect().left >= left) ?? null
}

/**
 * How far the rows travel on a zoom, from the places of the two items' rows. The title stands at the top of its page,
 * however far the page with the rows is scrolled.
 */
function zoomOffset(deeper: Element, shallower: Element): Offset {
  const from = deeper.getBoundingClientRect()
  const to = shallower.getBoundingClientRect()
  return { dx: to.left - from.left - 36, dy: to.top + window.scrollY - from.top + 20 }
}
