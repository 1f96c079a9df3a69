import { reportKeyToCaret } from "../../../editor/caret"
import { focusFirstChildOfSelected, getCurrentlyFocusedContent, writeOnIn } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import type { HookValues } from "../../../metal/keys"
import { hooks, reactor } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { getAppState, watchAppState } from "../../../org/state/store"
import { localStore } from "../../../org/storage/local-store"
import { isCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { wouldShowToOthers } from "../../classes/readers"
import type { Reference } from "../../classes/reference"
import { holdsCaret, notePlace, returnTo, settleAfterCaret, spareTextAtCaret } from "../../commands/caret"
import { isFocusFree } from "../../commands/selection"
import { datesInMarkup, isSameDay } from "../../dates/date-range"
import { PLDate } from "../../dates/parse-dates"
import { isFeatureOn } from "../../features/feature"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { OperationBatch } from "../../operations/current-batch"
import type { ItemTypeBehavior } from "../../shell/menu-entries"
import { DateComponents, dateAttributesToResult } from "../../text/kinds/date-text"
import { DocumentSettings } from "../../trees/document-settings"
import { changeOutline } from "../../undo/change-outline"
import { getNewestUndoStep, redirectSteps } from "../../undo/undo"

declare module "../../classes/item" {
  interface Metadata {
    /** On the main root: the item that gets a child for each day. */
    dailyNotes?: { id?: string | null } | null
  }
}

/** One item of the document gets a first child for today whenever it is shown open. */
const dailyNotesProvider: Provider = {
  name: "doc/plugins/daily-notes",

  register() {
    reactor.plug({
      reactor: {
        Guide: {
          act({ action, guide }) {
            const item = action.actionType === "dailyNotes" && guide.find(action.target)
            if (item) setRole(item, true)
          },
        },
        ItemPicker: {
          render: ({ item, picker }) => isActive() && picker.behaviors.push(toggleFor(item)),
        },
        ItemRender: {
          self({ item }) {
            // The page can't be changed while it is being drawn.
            if (holdsRole(item) && isActive()) queueMicrotask(() => check(item))
          },
        },
        PushPoll: { succeeded: joinEarlierEntries },
      },
    })
    hooks.middleware("page:first-row", (opened, next) => lineForToday(opened) ?? next(opened))
    watchAppState(
      state => state.currentItem?.id,
      id => {
        if (id === settled?.id) settled = undefined
      },
    )
    hooks.before("app:init", () => {
      made.push(...findUnsentEntries())
      for (const act of ["keydown", "pointerdown", "pointermove"]) window.addEventListener(act, goOnToday, true)
      localStore.onWindowFocus(goOnToday)
    })
  },
}

export default dailyNotesProvider

/** The page of a link shows somebody else's list. */
const isActive = () => isFeatureOn("daily_notes") && !isLinkPage()

/** Asked for every row that is drawn. */
const holdsRole = (item: Item) => getMainProjectTree().rootProject.metadata.dailyNotes?.id === item.id

function toggleFor(item: Item): ItemTypeBehavior {
  const on = holdsRole(item)
  return { icon: "calendar-check", label: "Daily Notes", on, onToggle: (value = !on) => setRole(item, value) }
}

function setRole(item: Item, on: boolean) {
  changeOutline(() => DocumentSettings.i.write("dailyNotes.id", on ? item.id : null))
  settled = undefined
  stepOfRole = getNewestUndoStep()
  item.markChanged()
  if (on && item.isCurrentItem && !platformFlags.mobileLayout) focusFirstChildOfSelected()
  void shell.rerenderApp()
}

/**
 * The item that has got its entry of this day since it was opened. If the entry is undone or deleted, it isn't made
 * again before the item is opened anew: otherwise undo would never get past it.
 */
let settled: { id: string; day: string } | undefined
/** The step of undo that switched daily notes on. The first entry joins it, so that both are undone together. */
let stepOfRole: OperationBatch | undefined

/** A search opens and closes items by itself, and would hide the entry or give it the day that it looks for. */
const mayHaveEntry = (item: Item) => holdsRole(item) && isActive() && !search.isSearchActive()

function check({ projectReference }: Item) {
  const item = projectReference.getItem()
  if (!item || !mayHaveEntry(item)) return
  if (!item.isExpanded && !item.isCurrentItem) {
    settled = undefined
    return
  }
  // False if only the day has changed: a user who writes past midnight stays in his line.
  const isJustOpened = settled?.id !== item.id
  const isNew = prepareEntry(item)
  // On a phone the keyboard would cover half of what somebody has come to read.
  const mayFocus = isJustOpened && item.isCurrentItem && (isNew || !platformFlags.mobileLayout)
  if (mayFocus && isFocusFree()) focusFirstChildOfSelected()
}

/** Makes the item's entry of this day when it is due, and tells whether it did. */
function prepareEntry(item: Item): boolean {
  const day = new Date().toDateString()
  if (settled?.id === item.id && settled.day === day) return false
  settled = { id: item.id, day }
  return !findTodayEntry(item) && item.projectReference.canCreateChild() && createEntry(item)
}

function createEntry(item: Item): boolean {
  const create = () => {
    const [created] = item.createUnder([{ nm: PLDate.ofDay(new Date()).markup, ch: [{ nm: " " }] }], 0)
    if (created) created.isExpanded = true
    return created
  }
  const entry = changeOutline(create, { undoStep: stepOfRole ?? "none", behindUser: true })
  stepOfRole = undefined
  if (!entry) return false
  made.push(entry.projectReference)
  reactor.fire("PushPoll", "scheduleImmediatePollOnNextTick", undefined)
  return true
}

const HOUR = 3_600_000
/** The user's day ends at four at night. */
const readClock = () => ({ time: Date.now(), day: new Date(Date.now() - 4 * HOUR).toDateString() })
/** When the user last opened the item's page, or did something there. Since then he may have flown east. */
let lastAct = readClock()

/** Whoever left the page open over night would write on under a former date. */
function goOnToday(event?: Event): void {
  const line = lineForToday({ page: getAppState().currentItem!, isReturn: true })
  if (!line) return
  writeOnIn(line)
  spareTextAtCaret()
  if (event instanceof KeyboardEvent) reportKeyToCaret(event)
}

/** Whether the user comes back on a new day, and the caret stands in another's entry. */
function isBackOnNewDay(page: Item): boolean {
  const left = lastAct
  lastAct = readClock()
  if (lastAct.time - left.time < HOUR || left.day === lastAct.day) return false
  const entry = getCurrentlyFocusedContent() && page.children.find(holdsCaret)
  return Boolean(entry && entry !== findTodayEntry(page) && datesInMarkup(entry.name).length)
}

/** The last line of today's entry. Who comes back goes on where he was writing, unless a new day has begun. */
function lineForToday({ page, isReturn }: HookValues["page:first-row"]): Item | undefined {
  if (!mayHaveEntry(page) || (!isBackOnNewDay(page) && isReturn)) return undefined
  prepareEntry(page)
  const entry = findTodayEntry(page)
  if (!entry) return undefined
  if (!entry.isExpanded) entry.isExpanded = true
  showWhileWriting(entry)
  return lastLineOf(entry)
}

/** Shows today's entry while the user writes in it, even if it is completed and completed items are hidden. */
function showWhileWriting(entry: Item) {
  if (isItemVisible(entry)) return
  entry.isAnimatingCompletion = true
  entry.markChanged()
  // In a microtask, when the caret is in the entry.
  queueMicrotask(() => settleAfterCaret(entry))
}

function lastLineOf(item: Item): Item {
  const isLine = (child: Item) => isItemVisible(child) && !child.isBacklinkRoot && !isCommentContainer(child)
  const last = item.areChildrenVisible ? item.children.findLast(isLine) : undefined
  return last ? lastLineOf(last) : item
}

/** Others may give today's date to what was shared today: an entry that is the user's alone comes first. */
function findTodayEntry(item: Item): Item | undefined {
  const today = DateComponents.ofDay(new Date())
  const isToday = ({ name }: Item) =>
    datesInMarkup(name).some(date => isSameDay(dateAttributesToResult(date).start, today))
  const entries = item.children.filter(child => isToday(child) && !isOthers(child))
  return entries.find(entry => !wouldShowToOthers(item, entry)) ?? entries[0]
}

/**
 * A followed list, a mirror of what is in one, or a shared entry of a former day may get any date from others, and with it
 * the day's notes. Comments may, too, which take no lines.
 */
function isOthers(entry: Item): boolean {
  if (entry.isReadOnly() || isCommentContainer(entry) || entry.isAddedSubtreePlaceholder()) return true
  const { ct = 0, parent, projectTreeOrThrow: tree } = entry
  const isNew = !isMirror(entry) && tree.clientTimestampToDate(ct).toDateString() === new Date().toDateString()
  return !isNew && parent !== null && wouldShowToOthers(parent, entry)
}

/** The entries that this device has made, until the service has them. */
const made: Reference[] = []

/** Who was offline for days may have closed the page meanwhile. Rows of his own that bear the same name stay apart. */
function findUnsentEntries(): Reference[] {
  const { dailyNotes } = getMainProjectTree().rootProject.metadata
  const rows = findItemByProjectIdGlobally(dailyNotes?.id ?? "")?.children ?? []
  return rows.filter(row => /^<time [^<]*<\/time>$/.test(row.name) && isUnsent(row)).map(row => row.projectReference)
}

function isUnsent({ id, projectTreeOrThrow: tree }: Item): boolean {
  return tree
    .getUnsavedOperationList()
    .some(({ type, data }) => type === "bulk_create" && data.project_trees!.includes(id))
}

/**
 * Other devices may have made entries for the same days while this one slept or was offline, or in the same second. The
 * notes of a day would be in two places.
 *
 * Only the later device moves its lines, or each would delete the other's entry. An entry is made as the first child, so
 * the earliest one stands last, and stays: those between are about to go, too. A fresh copy of the outline may hold one
 * that came later. What was written alone doesn't join an entry that was shared meanwhile.
 */
function joinEarlierEntries() {
  for (const reference of made.splice(0)) {
    const own = reference.getItem()
    const isSame = (each: Item) => each.name.trim() === own?.name && !isOthers(each) && !wouldShowToOthers(own, each)
    const earliest = own?.siblings.slice(own.priority + 1).findLast(isSame)
    if (own && earliest) joinEntry(own, earliest)
    else if (own && isUnsent(own)) made.push(reference)
  }
}

function joinEntry(own: Item, earliest: Item) {
  const join = () => {
    if (own.note) earliest.applyLocalEdit(null, earliest.note ? `${earliest.note}\n${own.note}` : own.note)
    const lines = own.children.filter(line => !isEmpty(line) || holdsCaret(line))
    if (lines.length) earliest.moveUnder(lines, earliest.children.length)
    if (own.isExpanded) earliest.isExpanded = true
    own.applyLocalDelete()
  }
  // Whoever has zoomed into the entry would be left without a page.
  const place = own.isCurrentItem ? notePlace() : undefined
  if (own.isCurrentItem) earliest.projectReference.navigateTo()
  changeOutline(join, { undoStep: "none", behindUser: true })
  redirectSteps(own.projectReference, earliest.projectReference)
  if (place) returnTo(place)
}

const isEmpty = (line: Item) =>
  hooks("item:is-empty", line, line.nameContentText.isBlank() && !line.hasNote && !line.children.length)
