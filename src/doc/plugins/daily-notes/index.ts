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
import { holdsCaret, settleAfterCaret, spareTextAtCaret } from "../../commands/caret"
import { isFocusFree } from "../../commands/selection"
import { datesInMarkup } from "../../dates/date-range"
import { PLDate } from "../../dates/parse-dates"
import { isFeatureOn } from "../../features/feature"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { OperationBatch } from "../../operations/current-batch"
import type { ItemTypeBehavior } from "../../shell/menu-entries"
import { DocumentSettings } from "../../trees/document-settings"
import { changeOutline } from "../../undo/change-outline"
import { getNewestUndoStep } from "../../undo/undo"
import { joinEarlierEntries, noteMadeEntry, noteUnsentEntries } from "./join-entries"
import { findTodayEntry } from "./today-entry"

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
      noteUnsentEntries()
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
  noteMadeEntry(entry)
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
