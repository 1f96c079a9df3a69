/*
 * Draws the top bar's content: a home button, a strip of ancestors that scrolls sideways, and at
 * the end the button of the more sheet. A tap on a crumb leaves the search, navigates to that item
 * and scrolls the page to the top. Whenever the current item changes, the strip glides to its
 * right end, where that item's own name stands, for as long as the page transition takes. The more
 * button and its top bar cell are drawn through a slot, so that a decorator can supply what opens
 * the sheet.
 */
import { type ComponentProps, useEffect, useRef } from "react"
import type { SlotProps } from "../../metal/keys"
import { uiDecorators } from "../../metal/registries"
import { Icon } from "../../org/kit/icons/icon"
import { bareButton } from "../../org/kit/style/bare-button"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { TOUCH_BAR_HEIGHT } from "../../org/kit/style/units"
import { guides } from "../../org/ports/guides"
import { view } from "../../org/ports/view"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { shortened } from "../../org/text/shortened"
import { isLoggedIn } from "../../org/user/user-readers"
import type { Item } from "../classes/item"
import { labelOf } from "../classes/shown-text"
import { navigate } from "../commands/location"
import { zoomTo } from "../commands/zoom"
import { getMainProjectTree } from "../lookups/open-trees"
import { prefersStillness } from "../screen/motion"
import { exitSearch } from "../search/actions"
import { pageTransitionDuration } from "./two-slot-page"

declare module "../../metal/keys" {
  interface SlotProps {
    /** The button that opens the more sheet. The sheet's own decorator adds the two functions. */
    "mobile:more": { open?(): void; close?(): void }
  }
}

/**
 * The row stretches its plain buttons to the full height of the bar, which makes them easier to
 * hit. Anything that isn't a button, and buttons with an id, are centred instead.
 */
const rowClass = cssClass({
  display: "flex",
  height: TOUCH_BAR_HEIGHT,
  "> :not(button), > button[id]": { alignSelf: "center" },
})
const homeClass = cssClass({ ...bareButton, flex: "none", width: 48, transition: "opacity .1s" })
/**
 * A flex child doesn't shrink below its content by default. `minWidth: 0` allows it, so a long
 * path scrolls inside the strip and doesn't push the more button off the screen.
 */
const stripClass = cssClass({
  display: "flex",
  flex: 1,
  alignItems: "center",
  height: "100%",
  minWidth: 0,
  overflowX: "auto",
  scrollbarWidth: "none",
  whiteSpace: "nowrap",
})
/**
 * `button&` matches only where the class sits on a button, so the current item, drawn as a span,
 * isn't underlined.
 */
const crumbClass = cssClass({
  ...bareButton,
  flex: "none",
  height: "100%",
  padding: "0 8px",
  fontStyle: "italic",
  fontWeight: 500,
  "button&": { textDecoration: "underline" },
})

/** The way from home to the zoomed item, and the button of the more sheet. */
export function MobileBreadcrumbs({ currentItem }: { currentItem: Item }) {
  const theme = useTheme()
  const isSearching = useAppStateSelector(state => Boolean(state?.searchQuery))
  const strip = useEndInView(currentItem)
  // Runs from the root down. The root is skipped below because the home button stands for it: with
  // Home, Work and Plans above the item, the strip shows Work, Plans and then the item. `reverse`
  // works in place, so this relies on getting an array of its own.
  const ancestors = currentItem.getAncestors().reverse()
  const isHome = currentItem.isMainDocumentRoot
  return (
    <div className={`MobileBreadcrumbs ${rowClass}`}>
      <button
        type="button"
        aria-label="Home"
        className={`homeButton ${homeClass}`}
        style={{ opacity: isHome ? 0.5 : 1 }}
        onClick={zoomToDocumentRoot}
      >
        <Icon icon="home-alt" size="lg" />
      </button>
      {ancestors.length > 0 && <Separator />}
      <div ref={strip} className={stripClass} style={{ color: theme.headerTextColor }}>
        {ancestors.slice(1).map(item => (
          <MobileBreadcrumb key={item.id} item={item} />
        ))}
        {!isHome && <MobileBreadcrumb item={currentItem} isClickable={false} />}
      </div>
      {uiDecorators("header:cta")}
      {!isSearching && isLoggedIn() && !getMainProjectTree().isShared() && uiDecorators("mobile:more", drawMoreButton)}
    </div>
  )
}

/**
 * `open` comes from the sheet's decorator. Without one it is undefined and the button is drawn but
 * opens nothing.
 */
const drawMoreButton = ({ open }: SlotProps["mobile:more"]) => <MoreButton onClick={open} />

export function MoreButton({ onClick, children }: { onClick?(): void; children?: React.ReactNode }) {
  return (
    <MobileTopBarButton aria-label="More" style={{ marginRight: 4 }} onClick={onClick}>
      <Icon icon="ellipsis-v-alt" size="lg" style={{ color: useTheme().gray3 }} />
      {children}
    </MobileTopBarButton>
  )
}

/** A cell at the end of the top bar. It takes the focus: what it opens returns the caret. */
function MobileTopBarButton(props: ComponentProps<"button">) {
  const look = cssClass({ ...bareButton, position: "relative", flex: "none", width: 44, color: useTheme().gray5 })
  // The props come last, so a caller can replace any default here, `onPointerDown` included. The
  // caret is lent at pointer down, before the click that opens something.
  return <button type="button" className={look} onPointerDown={view.lendCaret} {...props} />
}

function MobileBreadcrumb({ item, isClickable = true }: { item: Item; isClickable?: boolean }) {
  const name = shortened(labelOf(item), 15)
  if (!isClickable) return <span className={crumbClass}>{name}</span>
  // The search is left first, so that the navigation shows the item's page and not results.
  const go = () => {
    exitSearch()
    navigate(item.projectReference)
    window.scrollTo(0, 0)
  }
  return (
    <>
      <button type="button" className={crumbClass} onClick={go}>
        {name}
      </button>
      <Separator />
    </>
  )
}

const Separator = () => <Icon icon="chevron-right" size="xs" style={{ color: useTheme().headerLightTextColor }} />

function zoomToDocumentRoot() {
  guides.fireTrackerEvent("zoomedOut")
  void zoomTo(getMainProjectTree().rootProject.projectReference)
}

const SCROLL_DELAY = 200

/** Scrolls the strip to its end, in step with the page that slides in. */
function useEndInView(item: Item) {
  const strip = useRef<HTMLDivElement>(null)
  // The item of the previous run. Comparing it with the new one tells whether the zoom goes up to
  // an ancestor, which sets the duration of the transition. On the first run both are the same
  // item.
  const before = useRef(item)
  useEffect(() => {
    // One millisecond and not zero: the progress is divided by it, and 0 / 0 would give NaN. The
    // strip then jumps to its end within a frame or so.
    const duration = prefersStillness() ? 1 : pageTransitionDuration(before.current.isAncestor(item))
    before.current = item
    let frame = 0
    const timer = setTimeout(() => {
      const element = strip.current!
      const [from, start] = [element.scrollLeft, performance.now()]
      const step = () => {
        const done = Math.min(1, (performance.now() - start) / duration)
        // The end is measured anew in each frame, as the strip's width may still change. From 40,
        // with a scroll width of 500 and a visible width of 300, the end is 200, and at half time
        // the strip stands at 40 + 0.5 * 160 = 120.
        element.scrollLeft = from + done * (element.scrollWidth - element.clientWidth - from)
        if (done < 1) frame = requestAnimationFrame(step)
      }
      step()
    }, SCROLL_DELAY)
    // Another zoom or an unmount may come during the delay or in the middle of the glide, so both
    // are cancelled. Otherwise two glides would pull at the strip, or the timer would find no
    // element. Cancelling frame 0, when none was requested, has no effect.
    return () => {
      clearTimeout(timer)
      cancelAnimationFrame(frame)
    }
  }, [item.id])
  return strip
}
