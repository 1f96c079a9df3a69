import { type RefObject, useEffect, useLayoutEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, reactor, uiDecorators } from "../../../metal/registries"
import { Icon } from "../../../org/kit/icons/icon"
import { BlueDot } from "../../../org/kit/primitives/blue-dot"
import { bareButton } from "../../../org/kit/style/bare-button"
import { cssClass, cssKeyframes } from "../../../org/kit/style/css-class"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { useTheme } from "../../../org/kit/style/theme-context"
import { getTheme } from "../../../org/kit/style/themes"
import { shell } from "../../../org/ports/shell"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { isMentionsView, isUpdatesView, updatesOf } from "../../collaboration"
import { getMainProjectTree } from "../../lookups/open-trees"
import { MoreButton } from "../../mobile/breadcrumbs"
import { MobileMenuRow } from "../../mobile/more-menu"
import { SwipeActions } from "../../mobile/swipe-actions"
import { runSearch } from "../../search/actions"
import { SearchCounterPill, SearchCounterView } from "../../search/counter"
import { DocumentSettings } from "../../trees/document-settings"
import { changeOutline } from "../../undo/change-outline"
import { activeCounter, mentionsCountToShow } from "./counters"
import { CountBadge, mentionsView, updatesView, WithMentionsDot } from "./entries"

/** Updates on a touch screen: they are reached by the more sheet, and read by a swipe. */
const mobileUpdatesProvider: Provider = {
  name: "doc/plugins/updates/mobile",

  register() {
    registerEntries()
    registerSwipe()
    registerHint()
  },
}

export default mobileUpdatesProvider

/** In the view of mentions a swipe completes, as it does anywhere else. */
const readsBySwipe = () => isUpdatesView() && !isMentionsView()

const markSubtreeRead = (item: Item) => changeOutline(() => updatesOf(item)?.markSubtreeRead())

function registerEntries() {
  uiDecorators.decorate("mobile-tab-bar:left-bar-toggle", ({ className }) => (
    <div className={className}>
      <WithMentionsDot>{uiDecorators("left-bar:toggle", null, { style: toggleStyle })}</WithMentionsDot>
    </div>
  ))
  uiDecorators.decorate("mobile:more", ({ open }) => {
    const { currentItem } = getAppState()
    const hasMentions = currentItem && mentionsCountToShow(currentItem) > 0
    return <MoreButton onClick={open}>{hasMentions && <BlueDot style={dotStyle} />}</MoreButton>
  })
  uiDecorators.decorate("mobile:more:menu-items", ({ item, pieces, close }, next) => {
    for (const view of [updatesView, mentionsView]) {
      const count = view.countOf(item)
      const show = () => {
        runSearch(view.query)
        close()
      }
      if (!count) continue
      pieces.unshift(() =>
        view === updatesView ? (
          <MobileMenuRow key="updates" icon={view.icon} text="All updates" onClick={show} />
        ) : (
          <MobileMenuRow key="mentions" icon={view.icon} text="Mentions" onClick={show}>
            <CountBadge count={count} style={{ fontSize: 12 }} />
          </MobileMenuRow>
        ),
      )
    }
    return next()
  })
  uiDecorators.decorate("page:search:counter", (_, next) =>
    readsBySwipe() ? (
      <>
        <SearchCounterView hideCompleted style={{ ...narrowPill, width: 150, height: 16, bottom: 60 }} />
        <MarkAsReadButton />
      </>
    ) : (
      next()
    ),
  )
}

const toggleStyle = { width: 48, height: 48, fontSize: "inherit" }
const dotStyle = { position: "absolute", left: 8, bottom: 12 } as const
const narrowPill = { minWidth: 0, paddingInline: 8 }

function MarkAsReadButton() {
  const theme = useTheme()
  const item = getAppState().currentItem!
  const counter = activeCounter(item)
  const unreadBelow = counter.unreadSize() - (counter.isItemUnread() ? 1 : 0)
  if (unreadBelow <= 0) return null
  return (
    <SearchCounterPill style={{ ...narrowPill, width: 130, bottom: 96, background: theme.accent, color: theme.gray8 }}>
      <button type="button" className={pillButtonClass} onClick={() => markSubtreeRead(item)}>
        <Icon icon="check-double" /> Mark as read
      </button>
    </SearchCounterPill>
  )
}

const pillButtonClass = cssClass({ ...bareButton, position: "absolute", inset: 0, gap: 6 })

function registerSwipe() {
  uiDecorators.decorate("mobile:item:swipe-right", (props, next) => {
    if (!readsBySwipe()) return next()
    const { accent, gray8 } = getTheme(getAppState().settings.theme)
    const { item, swipeWillSucceed, swipeState } = props
    const children = (
      <>
        {swipeWillSucceed && "Read"}
        <Icon icon={activeCounter(item).unreadSize() > 1 ? "check-double" : "check"} style={boxedIcon} />
        {swipeState && <EndHint />}
      </>
    )
    return next({ ...props, style: { background: accent, color: gray8, paddingRight: 4 }, children })
  })
  hooks.middleware("mobile:item:swipe-right:success", (item, next) => {
    if (readsBySwipe()) markSubtreeRead(item)
    else next()
  })
}

const boxedIcon = { padding: 2, border: "1px solid currentColor", borderRadius: 4 }

const HINT_SETTING = "markReadSwipeShown"
const HINT_CLASS = "swipe-right-example"

/** Until the user has swiped once, on whatever device, the first row of the view wiggles. */
function registerHint() {
  const wiggle = cssKeyframes({ "25%": { transform: "translateX(15px)" }, "0%, 50%": { transform: "none" } })
  putGlobalStyle(`.${HINT_CLASS}`, { animation: `${wiggle} 2s ease infinite` })
  reactor.plug({
    active: readsBySwipe,
    reactor: { ItemRender: { nameClasses: ({ item, classes }) => isHintRow(item) && classes.push(HINT_CLASS) } },
  })
  uiDecorators.decorate("item:name:after", ({ item, pieces, containerRef }, next) => {
    if (item.parent?.isCurrentItem && readsBySwipe() && isHintRow(item)) {
      pieces.push(() => <StillSwipeArea item={item} row={containerRef} />)
    }
    return next()
  })
}

const isHintRow = (item: Item) =>
  item.parent?.isCurrentItem && !DocumentSettings.i.read(HINT_SETTING) && !item.getPreviousPotentiallyVisibleSibling()

function StillSwipeArea({ item, row }: { item: Item; row: RefObject<HTMLElement | null> }) {
  const [name, setName] = useState<HTMLElement | null>(null)
  useEffect(() => setName(row.current?.querySelector<HTMLElement>(":scope > .name") ?? null), [row])
  return <SwipeActions item={item} name={name} swipeState={null} swipeWillSucceed={false} />
}

/** Stands in the strip of a real swipe. */
function EndHint() {
  useLayoutEffect(() => {
    if (!DocumentSettings.i.read(HINT_SETTING) && !getMainProjectTree().isShared()) setTimeout(endHint)
  }, [])
  return null
}

function endHint() {
  const hinted = getAppState().currentItem?.children.find(isHintRow)
  changeOutline(() => DocumentSettings.i.write(HINT_SETTING, true), { undoStep: "none" })
  hinted?.markChanged()
  void shell.rerenderApp()
}
