import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { isLinkPage } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { getAppState, watchAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { focusName } from "../../commands/items"
import { datesInMarkup, isSameDay } from "../../dates/date-range"
import { loadDateParser, PLDate } from "../../dates/parse-dates"
import { isFeatureOn } from "../../features/feature"
import { DocumentSettings } from "../../settings/document-settings"
import type { ItemTypeBehavior } from "../../shell/menu-entries"
import { DateComponents, dateAttributesToResult } from "../../text/kinds/date-text"
import { getMainProjectTree } from "../../trees/lookups"
import { runInOperationBatchSynchronously } from "../../undo/batches"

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
            if (holdsRole(item) && isActive()) check(item).catch(reportLog)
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
  item.markChanged()
  void shell.rerenderApp()
}

/**
 * The item has had its entry of this day since it was opened. An entry that is undone or deleted stays away until the
 * item is opened again; else undo would never get past it.
 */
let settled: { id: string; day: string } | undefined

const FOCUS_DELAY = 200

/** A search opens and closes items by itself, and would hide the entry or give it the day that it looks for. */
const mayHaveEntry = (item: Item) => holdsRole(item) && !search.isSearchActive()
const isOpen = (item: Item) => item.isExpanded || item.isCurrentItem

async function check({ projectReference }: Item) {
  await loadDateParser()
  const shown = projectReference.getItem()
  if (!shown || !mayHaveEntry(shown)) return
  if (!isOpen(shown)) {
    settled = undefined
    return
  }
  const day = new Date().toDateString()
  if (settled?.id === shown.id && settled.day === day) return
  const mine = (settled = { id: shown.id, day })
  if (findTodayEntry(shown)) return

  let isWriting = false
  const noteWriting = () => (isWriting = true)
  document.addEventListener("input", noteWriting, true)
  await othersHaveArrived()
  document.removeEventListener("input", noteWriting, true)
  if (settled !== mine) return
  // With the others' changes a fresh copy of the outline may have come.
  const item = projectReference.getItem()
  if (!item || !mayHaveEntry(item) || !isOpen(item)) {
    settled = undefined
    return
  }
  if (findTodayEntry(item) || !item.projectReference.canCreateChild()) return
  runInOperationBatchSynchronously(() => {
    const [entry] = item.createUnder([{ nm: PLDate.fromString("Today").markup, ch: [{ nm: " " }] }], 0)
    if (entry) entry.isExpanded = true
  })
  if (item.isCurrentItem && !isWriting) setTimeout(focusTodayEntry, FOCUS_DELAY, item)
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
function othersHaveArrived(): Promise<void> {
  const isFresh = Date.now() - lastExchange < FRESH_FOR
  if (isFresh || getAppState().isOffline || !navigator.onLine) return Promise.resolve()
  reactor.fire("PushPoll", "scheduleImmediatePollOnNextTick", undefined)
  return new Promise(resolve => {
    goOn = resolve
    setTimeout(resolve, LONGEST_WAIT)
  })
}

function focusTodayEntry(item: Item) {
  const line = item.isCurrentItem && findTodayEntry(item)?.children[0]
  if (line) focusName(line.projectReference)
}

function findTodayEntry(item: Item): Item | undefined {
  const today = DateComponents.ofDay(new Date())
  return item.children.find(({ name }) =>
    datesInMarkup(name).some(date => isSameDay(dateAttributesToResult(date).start, today)),
  )
}
