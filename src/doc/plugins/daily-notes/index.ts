import { focusFirstChildOfSelected } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { hooks, reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { isLinkPage } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { getAppState, watchAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { datesInMarkup, isSameDay } from "../../dates/date-range"
import { PLDate } from "../../dates/parse-dates"
import { isFeatureOn } from "../../features/feature"
import type { OperationBatch } from "../../operations/current-batch"
import { DocumentSettings } from "../../settings/document-settings"
import type { ItemTypeBehavior } from "../../shell/menu-entries"
import { DateComponents, dateAttributesToResult } from "../../text/kinds/date-text"
import { getMainProjectTree } from "../../trees/registry"
import { runAsEffectOf, runInOperationBatchSynchronously, runWithoutUndo } from "../../undo/batches"
import { changeBehindUser } from "../../undo/behind-user"
import { getNewestUndoStep } from "../../undo/undo"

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
        PushPoll: {
          succeeded() {
            lastExchange = Date.now()
            goOn?.()
          },
          failed: () => goOn?.(),
        },
      },
    })
    hooks.middleware(
      "page:first-row",
      (page, next) => (holdsRole(page) && isActive() && findEmptyLine(page)) || next(page),
    )
    watchAppState(
      state => state.currentItem?.id,
      id => {
        if (id === settled?.id) settled = undefined
      },
    )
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
  runInOperationBatchSynchronously(() => DocumentSettings.i.write("dailyNotes.id", on ? item.id : null))
  settled = undefined
  stepOfRole = getNewestUndoStep()
  item.markChanged()
  void shell.rerenderApp()
}

/**
 * The item has had its entry of this day since it was opened. An entry that is undone or deleted stays away until the
 * item is opened again; else undo would never get past it.
 */
let settled: { id: string; day: string } | undefined
/** It takes the first entry back with it. */
let stepOfRole: OperationBatch | undefined

/** A search opens and closes items by itself, and would hide the entry or give it the day that it looks for. */
const mayHaveEntry = (item: Item) => holdsRole(item) && !search.isSearchActive()
const isOpen = (item: Item) => item.isExpanded || item.isCurrentItem

function check({ projectReference }: Item) {
  const item = projectReference.getItem()
  if (!item || !mayHaveEntry(item)) return
  if (!isOpen(item)) {
    settled = undefined
    return
  }
  const day = new Date().toDateString()
  if (settled?.id === item.id && settled.day === day) return
  const isJustOpened = settled?.id !== item.id
  settled = { id: item.id, day }
  if (findTodayEntries(item).length || !projectReference.canCreateChild()) return
  const entry = createEntry(item)
  // Whoever writes past midnight stays in his line.
  if (isJustOpened && item.isCurrentItem) focusFirstChildOfSelected()
  if (entry) joinOthersEntry(projectReference, entry.projectReference).catch(reportLog)
}

function createEntry(item: Item): Item | undefined {
  let entry: Item | undefined
  changeBehindUser(() =>
    runAsEffectOf(stepOfRole, () => {
      entry = item.createUnder([{ nm: PLDate.ofDay(new Date()).markup, ch: [{ nm: " " }] }], 0)[0]
      if (entry) entry.isExpanded = true
    }),
  )
  stepOfRole = undefined
  return entry
}

/** In milliseconds, for a service that doesn't answer. */
const LONGEST_WAIT = 3000
const FRESH_FOR = 10_000
let lastExchange = 0
let goOn: (() => void) | undefined

/**
 * Another device may have made today's entry already, while this one slept or before it started from its stored copy.
 * With an entry from each, the day's notes would be in two places.
 */
async function joinOthersEntry(page: Reference, own: Reference): Promise<void> {
  if (Date.now() - lastExchange < FRESH_FOR || getAppState().isOffline || !navigator.onLine) return
  reactor.fire("PushPoll", "scheduleImmediatePollOnNextTick", undefined)
  await new Promise<void>(resolve => {
    goOn = resolve
    setTimeout(resolve, LONGEST_WAIT)
  })
  const entry = own.getItem()
  const others = findTodayEntries(page.getItem()).find(each => each.id !== entry?.id)
  if (!entry || !others) return
  changeBehindUser(() =>
    runWithoutUndo(() => {
      const written = entry.children.filter(line => line.nameInPlainText.trim() || line.hasNote || line.children.length)
      if (written.length) others.moveUnder(written, 0)
      entry.applyLocalDelete()
    }),
  )
}

function findTodayEntries(item: Item | null | undefined): Item[] {
  const today = DateComponents.ofDay(new Date())
  const isToday = ({ name }: Item) =>
    datesInMarkup(name).some(date => isSameDay(dateAttributesToResult(date).start, today))
  return item?.children.filter(isToday) ?? []
}

/** Who opens the page writes on in the empty line of today. */
function findEmptyLine(page: Item): Item | undefined {
  const [line] = findTodayEntries(page)[0]?.children ?? []
  return line?.nameInPlainText.trim() === "" && line.parent?.isExpanded ? line : undefined
}
