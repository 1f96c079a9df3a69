import { focusItemNameEnd } from "../../../editor/caret"
import { blurFocusedContentOrInput, getCurrentlyFocusedContent, isComposing } from "../../../editor/content"
import { isWriting } from "../../../org/platform/user-acts"
import { GUIDE_ITEM_REFERENCES } from "../../../org/ports/guides"
import { shell } from "../../../org/ports/shell"
import { lettersOf } from "../../../org/text/fold-diacritics"
import type { Item, NewItem } from "../../classes/item"
import { findOnPage } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { isFocusFree } from "../../commands/selection"
import { getCurrentItem } from "../../lookups/current-item"
import type { GuideActions, GuideNode, GuideTransition } from "../../model/guide"
import { parseContentText } from "../../text/content-text"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"
import { getNewestUndoStep, joinNewestStep } from "../../undo/undo"
import { BEAT, resolveGuideTarget, rowsOf, sleep, zoomToGuideTarget } from "./outline-actions"

const NEWEST = "most-recently-created"
/** The guide id of items that no later action names. */
const UNNAMED = "guideContent"
/** In milliseconds. */
const KEYSTROKE = 20

/** A new account's one empty item, once a guide writes in its place. It keeps the caret for as long as the guide types. */
let blankLine: Reference | undefined

let pageCloses: Promise<void> | undefined

/** Ends at once when the page closes: half a title, and nothing below it, would stay behind. */
function pauseTyping(time: number) {
  pageCloses ??= new Promise(resolve => window.addEventListener("beforeunload", () => resolve()))
  return Promise.race([sleep(time), pageCloses])
}

/** Makes items, at once or letter by letter. The user may go on working meanwhile, also in those very items. */
export async function injectContentIntoDocument(action: GuideActions["injectContent"]): Promise<void> {
  const { contentToInject: nodes, position, transition } = action
  const parent = resolveGuideTarget(action.target, action.relativeTarget)
  const parentItem = parent?.getItem()
  if (!parent || !parentItem || parent.childrenAreInReadOnlyTree()) {
    console.error("No parent reference found for injectContentIntoDocument")
    return
  }
  if (!nodes.length) return

  const { children } = parentItem
  const own = parentItem.isMainDocumentRoot ? children.filter(child => !child.isAddedSubtreePlaceholder()) : []
  if (own.length === 1 && isBlank(own[0])) blankLine = own[0]!.projectReference
  const leaveText = () => {
    if (parentItem.inDom && !isWriting() && !hasCaret(blankLine?.getItem())) blurFocusedContentOrInput()
  }
  const end = children.length - (isBlank(children.at(-1)) && blankLine?.getItem() === children.at(-1) ? 1 : 0)
  const index = position ?? end

  if (transition === "instant" || nodes[0]!.transition === "instant") {
    const last = change(() => {
      // Only now, so that undo leads back to the text.
      leaveText()
      const newest = createAtOnce(parent, index, nodes).at(-1)
      removeBlankLine(newest)
      return newest
    })
    if (last) GUIDE_ITEM_REFERENCES.set(NEWEST, last.projectReference)
  } else {
    leaveText()
    await typeNodes(parent, index, nodes, transition)
  }
  focusNewest()
}

/** For when the guide is done with its reactions. A line that the user has written in stays. */
export function dropBlankLine(): void {
  if (!blankLine) return
  const hadCaret = hasCaret(blankLine.getItem())
  change(removeBlankLine)
  if (hadCaret) focusNewest()
}

/** Every change of an item takes its guide id away, also a guide's own. */
export function setGuideId(item: Item, gid: string): void {
  item.gid = gid
  item.markChanged()
  void shell.rerenderApp()
}

function removeBlankLine(newest = GUIDE_ITEM_REFERENCES.get(NEWEST)?.getItem()) {
  const item = blankLine?.getItem()
  blankLine = undefined
  // A line that the user has zoomed into stays: he is about to write there.
  if (!item || !isBlank(item) || item.parent?.children.length === 1 || item === getCurrentItem()) return
  if (hasCaret(item)) {
    // The caret goes on in the newest item, unless that is in a closed list.
    if (!newest || !findOnPage()(newest)) return
    blurFocusedContentOrInput()
  }
  item.applyLocalDelete()
}

function isBlank(item: Item | undefined): boolean {
  if (!item || item.unsaved || item.name || item.note || item.children.length || item.sharedInfo) return false
  return !item.isAddedSubtreePlaceholder() && !Object.keys(item.metadata.toJSON()).length && !isComposing()
}

const hasCaret = (item: Item | undefined) => item !== undefined && getCurrentlyFocusedContent()?.editor?.item === item

function createAtOnce(parent: Reference, index: number, nodes: GuideNode[]): Item[] {
  const item = parent.getItem()
  return item?.createUnder(nodes.map(toRecord), within(item, index)) ?? []
}

function toRecord({ nm, no, gid = UNNAMED, collapsed, metadata, ch }: GuideNode): NewItem & { isExpanded: boolean } {
  return { nm, no, gid, isExpanded: !collapsed, metadata: structuredClone(metadata), ch: ch?.map(toRecord) }
}

async function typeNodes(parent: Reference, start: number, nodes: GuideNode[], inherited?: GuideTransition) {
  let transition = inherited
  let previous: Reference | undefined
  for (const [place, node] of nodes.entries()) {
    transition = node.transition ?? transition
    if (transition !== "instant") await pauseTyping(BEAT)
    // The user may have added or removed siblings meanwhile.
    const index = previous?.getParent()?.equals(parent) ? previous.getPriority()! + 1 : start + place
    if (transition === "instant") {
      change(() => createAtOnce(parent, index, nodes.slice(place)))
      return
    }
    const reference = createEmpty(parent, index, node)
    if (!reference) return
    if (transition === "zoomThenType") await zoomToGuideTarget({ target: reference.projectid })
    await typeText(reference, "name", node.nm)
    if (node.no) {
      await pauseTyping(BEAT)
      await typeText(reference, "note", node.no)
    }
    reference.forItem(item => setGuideId(item, node.gid ?? UNNAMED))
    if (node.ch?.length) await typeNodes(reference, 0, node.ch, node.collapsed ? "instant" : transition)
    previous = reference
  }
}

function createEmpty(parent: Reference, index: number, { gid, collapsed, metadata }: GuideNode): Reference | undefined {
  const [item] = change(() => createAtOnce(parent, index, [{ nm: "", gid, collapsed, metadata }]))
  const reference = item?.projectReference
  if (reference) for (const key of [reference.projectid, NEWEST]) GUIDE_ITEM_REFERENCES.set(key, reference)
  return reference
}

/** Gives way to the user: a click into the text completes it, and a change of it or an undo ends the typing. */
async function typeText(reference: Reference, field: "name" | "note", markup: string) {
  const text = parseContentText(markup)
  let length = 0
  const ends = lettersOf(text.getPlainText()).map(letter => (length += letter.length))
  let written = ""
  let step = getNewestUndoStep()
  for (const end of ends) {
    await pauseTyping(KEYSTROKE)
    const item = reference.getItem()
    if (!item || item.unsaved || item[field] !== written) return
    const isLast = end === ends.at(-1) || hasCaret(item)
    const typed = isLast ? markup : text.substring(0, end).getText()
    change(() => (field === "name" ? reference.applyLocalEdit(typed, null) : reference.applyLocalEdit(null, typed)))
    // One undo takes back the whole text, with its item.
    if (step) joinNewestStep(step)
    step = getNewestUndoStep()
    if (isLast) return
    written = item[field]
  }
}

/** One step of undo. What the user has typed is saved before it, unless an input method is still at work there. */
function change<T>(action: () => T): T {
  if (isInOperationBatch()) return action()
  startOperationBatch(isComposing())
  try {
    return action()
  } finally {
    finishOperationBatch()
  }
}

/** Puts the caret into the newest item, unless it is somewhere already, be it in the page around our frame. */
function focusNewest() {
  const newest = GUIDE_ITEM_REFERENCES.get(NEWEST)
  const [row] = newest ? rowsOf(newest) : []
  if (!row || !isFocusFree()) return
  const outer = pageAroundFrame()
  if (outer?.document.activeElement?.matches("input, textarea")) return
  const scroll = outer && { left: outer.scrollX, top: outer.scrollY }
  focusItemNameEnd(row)
  if (scroll) outer.scrollTo(scroll)
}

function pageAroundFrame(): Window | undefined {
  try {
    return window.top !== window && window.top?.document ? window.top : undefined
  } catch {
    // It belongs to another origin.
    return undefined
  }
}

const within = (parent: Item, index: number) => Math.max(0, Math.min(index, parent.children.length))
