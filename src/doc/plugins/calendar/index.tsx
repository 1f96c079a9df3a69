import type { Provider } from "../../../metal/app"
import { appConfig, hooks, ioc, reactor, uiDecorators } from "../../../metal/registries"
import { Button } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { search } from "../../../org/ports/search"
import { watchAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { getVisibleChildItems } from "../../classes/item-visibility"
import { datesInMarkup, isSameDay } from "../../dates/date-range"
import { isFeatureOn } from "../../features/feature"
import { AttributeType } from "../../text/attribute-registry"
import { type DateAttributes, DateComponents, dateAttributesToResult } from "../../text/kinds/date-text"
import { CalendarPicker } from "./calendar-picker"

declare module "../../../metal/keys" {
  interface Services {
    calendar: CalendarService
  }
}

export interface CalendarService {
  /**
   * Begins the items' notes with the first of the days, which takes the place of a day that a note begins with, or else
   * with the day that is searched for. One undo step.
   */
  add(items: Item[], days?: Date[]): void
}

/** A month in the left bar. A day's search is that day's list: what is made in it gets the day. */
const calendarProvider: Provider = {
  name: "doc/plugins/calendar",

  register(app) {
    app.resolver("calendar", () => ({ add }))

    uiDecorators.decorate("calendar:left-bar-section", ({ Section }) =>
      isActive() ? (
        <Section name="Calendar" context={context}>
          <CalendarPicker today={new Date().toDateString()} />
        </Section>
      ) : null,
    )
    uiDecorators.decorate("page:extras:top", (props, next) =>
      next(isActive() && searchedDays().length ? { ...props, extras: [...props.extras, AddItem] } : props),
    )

    hooks.before("app:init", () => {
      const offerPicker = () => appConfig.set("date-popup.picker", isActive())
      offerPicker()
      watchAppState(isActive, offerPicker)
    })
    reactor.plug({
      active: () => isActive() && searchedDays().length > 0,
      reactor: { Items: { added: ({ items }) => add(items.filter(isNewInList)) } },
    })
  },
}

export default calendarProvider

const context = ["leftbar", "calendar"]
const isActive = () => isFeatureOn("calendar")
const searchedDays = () => ioc("date").searched.strict

/** Whether the item's note gets the day: a mirror's note belongs to its original, and comments aren't in the list. */
const isNewInList = (item: Item) =>
  !item.metadata.mirror?.originalId &&
  ![item, ...item.getAncestors()].some(({ layoutMode }) => layoutMode?.startsWith("cmnt"))

function add(items: Item[], days: Date[] = []) {
  const day = days[0] ?? searchedDays()[0]
  if (!day) return
  const isDated = ({ note }: Item) =>
    datesInMarkup(note).some(date => isSameDay(dateAttributesToResult(date).start, DateComponents.ofDay(day)))
  ioc("undo").batch.sync(() => {
    for (const item of items) {
      if (item.isReadOnly() || isDated(item)) continue
      const end = days.length ? endOfFirstDay(item) : 0
      ioc("item").edit(item, { note: ioc("date").insertion(day, { end, shy: end === 0 }) })
    }
  })
}

/** Where the day ends that the note begins with: 0 without one, and for a date that also tells a time or a last day. */
function endOfFirstDay({ noteContentText }: Item): number {
  const span = noteContentText.spanForAttributeAt(0, AttributeType.Date)
  if (!span) return 0
  const { start, end } = dateAttributesToResult(span.value as DateAttributes, false)
  return start.isCertain("day") && !start.isCertain("hour") && !end ? span.end : 0
}

function AddItem() {
  const theme = useTheme()
  const { zoomed } = ioc("item")
  // What was added since the search ran isn't among its results.
  const isEmpty =
    !search.isTreeSearchInProgress() && ioc("search").results.empty && zoomed && !getVisibleChildItems(zoomed).length
  return (
    <div
      className={cssClass({
        display: "grid",
        justifyItems: "start",
        gap: 12,
        margin: `${platformFlags.mobileLayout ? 12 : 0}px 0 16px`,
      })}
    >
      {isEmpty && <div style={{ color: theme.gray3 }}>We couldn't find any due items for this date</div>}
      {zoomed?.projectReference.canCreateChild() && (
        <Button type="button" onClick={() => ioc("item").add()}>
          + Add Item
        </Button>
      )}
    </div>
  )
}
