/*
 * Draws what slides out under the header: text with simple markup, or one line of plain text with
 * a button. Both sit in the same strip, whose top edge depends on the layout and, on touch
 * screens, on whether a search is going on. There the strip's height is also measured and written
 * to the app state as `messageHeight`. The close icon and the button don't remove anything
 * themselves: they empty the slot through `hideMessage`, and the slot's state decides what is
 * drawn.
 */
import { type PropsWithChildren, useMemo } from "react"
import { Button, ButtonStyle } from "../kit/controls/button"
import { cssClass } from "../kit/style/css-class"
import { SYSTEM_FONT } from "../kit/style/font-metrics"
import type { Style, StyleRecord } from "../kit/style/style-record"
import { useTheme } from "../kit/style/theme-context"
import { HEADER_HEIGHT, TOUCH_BAR_HEIGHT, TOUCH_SEARCH_HEIGHT, units } from "../kit/style/units"
import { platformFlags } from "../platform/flags"
import { useAppStateSelector } from "../state/react-bindings"
import { updateState } from "../state/store"
import { BannerCloseIcon, BannerStrip, messageLinks, SLIDE } from "./banner-strip"
import { hideMessage } from "./message-slots"
import { safeMarkup } from "./safe-markup"

/** Just below the header. On touch screens that grows during a search, and the offline notice has the same place. */
function TopStrip({ style, children }: PropsWithChildren<{ style?: Style }>) {
  const isSearching = useAppStateSelector(state => Boolean(state?.searchQuery || state?.searchFocused))
  const { mobileLayout } = platformFlags
  // With the mobile layout on Android the strip starts at 56 px, and at 56 + 44 = 100 px during a
  // search.
  const place = mobileLayout
    ? { top: TOUCH_BAR_HEIGHT + (isSearching ? TOUCH_SEARCH_HEIGHT : 0), zIndex: 2 }
    : { top: HEADER_HEIGHT, zIndex: 1 }
  // `makeRoom` is a module function, so its identity is stable and React doesn't detach and attach
  // it again at each render.
  return (
    <BannerStrip ref={mobileLayout ? makeRoom : undefined} style={{ ...place, ...(style as StyleRecord) }}>
      {children}
    </BannerStrip>
  )
}

/**
 * One observer serves all strips, so one report can hold a strip that left and the one that
 * replaced it.
 */
let sizes: ResizeObserver | undefined

/** A phone's page begins below the message. */
function makeRoom(strip: HTMLDivElement | null) {
  // It also reports an element that has left the page.
  sizes ??= new ResizeObserver(entries => {
    // A strip still in the page wins over one that left; the height becomes 0 only if the report
    // holds none.
    const shown = entries.find(({ target }) => target.isConnected)
    // React passes null when a strip goes, so the element is released here instead.
    for (const { target } of entries) if (!target.isConnected) sizes!.unobserve(target)
    updateState({ messageHeight: shown ? (shown.target as HTMLElement).offsetHeight : 0 })
  })
  if (strip) sizes.observe(strip)
}

const bar: StyleRecord = {
  display: "flex",
  alignItems: "center",
  padding: "10px 20px",
  fontFamily: SYSTEM_FONT.fontFamily,
  fontSize: "13px",
  textAlign: "center",
  background: "#bedcf1",
}

interface MessageProps {
  message: string
  isError: boolean
  style?: Style
  /**
   * False shifts the bar up by its own height, where the strip clips it.
   */
  open: boolean
}

/** Text with simple markup that slides out from under the header. */
export function MessageView({ message, isError, style, open }: MessageProps) {
  const theme = useTheme()
  // The result is inserted as HTML, so the text must pass through here first. A change of `open`
  // alone doesn't repeat the work.
  const markup = useMemo(() => safeMarkup(message), [message])
  return (
    <TopStrip style={style}>
      <div
        role={isError ? "alert" : undefined}
        className={cssClass({
          ...bar,
          background: isError ? theme.warningBackground : "#bedcf1",
          color: theme.warningText,
          transform: open ? "none" : "translateY(-100%)",
          transition: `transform ${SLIDE}ms`,
        })}
      >
        <div
          className={`messageContent ${cssClass({ flexGrow: 1, lineHeight: 1.4, ...messageLinks })}`}
          dangerouslySetInnerHTML={{ __html: markup }}
        />
        <BannerCloseIcon onClick={hideMessage} />
      </div>
    </TopStrip>
  )
}

interface ActionProps {
  message: string
  /**
   * Without this text there is no button, even if `action` is given.
   */
  actionMessage?: string
  action?: () => void
}

/** One line of plain text with a button. */
export function ActionMessageBanner({ message, actionMessage, action }: ActionProps) {
  return (
    <TopStrip>
      <div className={cssClass({ ...bar, color: "#0d6c80" })}>
        <p
          className={`messageContent ${cssClass({
            margin: "0 5px 0 0",
            overflow: "hidden",
            textOverflow: "ellipsis",
            whiteSpace: "nowrap",
            lineHeight: 1.4,
          })}`}
        >
          {message}
        </p>
        {actionMessage && (
          <Button
            type="button"
            buttonStyle={ButtonStyle.Primary}
            style={{ margin: `0 ${units(1)}px`, flexShrink: 0 }}
            onClick={() => {
              // If the action throws, the message stays.
              action?.()
              hideMessage()
            }}
          >
            {actionMessage}
          </Button>
        )}
        <BannerCloseIcon onClick={hideMessage} style={{ marginLeft: "auto" }} />
      </div>
    </TopStrip>
  )
}
