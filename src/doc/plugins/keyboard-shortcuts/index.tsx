/*
 * Draws a card of shortcuts in the right bar, except in the mobile layout, and lets the page make
 * room for it. One component boils the user's setting, the collapsed state and the free room down
 * to a single width of 0, 18 or 256 pixels. That width goes out as a CSS variable on the body and
 * through a hook, so the page and other code follow the same number. The panel keeps no state of
 * its own: it gets the collapsed state and hands clicks back through its toggle.
 */
import { memo, useEffect, useLayoutEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useWindowResize } from "../../../org/kit/hooks/use-window-resize"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useFont } from "../../../org/kit/style/font-context"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { useTheme } from "../../../org/kit/style/theme-context"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import * as keys from "../../commands/shortcuts"
import { leftBarOffset } from "../../shell/left-bar-offset"

/**
 * Merged into the key registry's types, so the hook call below is checked against this value. It
 * adds nothing at run time.
 */
declare module "../../../metal/keys" {
  interface HookValues {
    /** The page's right margin was set. */
    "keyboard-shortcut-sidebar:update": { width: number }
  }
}

/** A card of the shortcuts at the window's right edge, while the user's setting asks for it. */
const keyboardShortcutsProvider: Provider = {
  name: "doc/plugins/keyboard-shortcuts",

  register() {
    // With the mobile layout nothing is mounted at all, so the width variable isn't set from here
    // and the update hook isn't called.
    if (platformFlags.mobileLayout) return
    // The pieces of the other decorators are kept and this one goes last. Leaving them out of the
    // new array would drop them from the bar.
    uiDecorators.decorate("app:right-bar", ({ pieces }, next) => next({ pieces: [...pieces, () => <Sidebar />] }))
  },
}

export default keyboardShortcutsProvider

/**
 * The open card takes 256 pixels: a panel of 256 - 14 = 242 and its handle of 14. Collapsed, the
 * panel moves right by its own width and only the handle stays in view, for which the page keeps
 * 18 free.
 */
const WIDTH = 256
const COLLAPSED_WIDTH = 18
const HANDLE_WIDTH = 14
/** If the page would get narrower than this, the card stays collapsed: a line would have room for a word or two. */
const LEAST_PAGE_WIDTH = 240

/**
 * The name is the React key of its row and has to be unique, while a shortcut may occur twice, as
 * the switcher's does. The app test compares names and their order with its own table, so a new
 * row needs a case there.
 */
const rows: [name: string, shortcut: string, secondLine?: string][] = [
  ["Zoom in", keys.SHORTCUT_ZOOM_IN],
  ["Zoom out", keys.SHORTCUT_ZOOM_OUT],
  ["Expand", keys.SHORTCUT_EXPAND],
  ["Collapse", keys.SHORTCUT_COLLAPSE],
  ["Indent", keys.SHORTCUT_INDENT],
  ["Outdent", keys.SHORTCUT_OUTDENT, `Or press ${keys.KEY_ENTER} on an empty line`],
  ["Move up", keys.SHORTCUT_MOVE_UP],
  ["Move down", keys.SHORTCUT_MOVE_DOWN],
  ["Add a note", keys.SHORTCUT_ADD_NOTE],
  ["Complete", keys.SHORTCUT_COMPLETE],
  ["Duplicate", keys.SHORTCUT_DUPLICATE],
  ["Delete", keys.SHORTCUT_DELETE],
  ["Search", "Esc"],
  ["Show/hide completed", keys.SHORTCUT_TOGGLE_COMPLETED],
  ["Star page", keys.SHORTCUT_STAR_PAGE],
  ["Navigate home", keys.SHORTCUT_HOME],
  ["Switch between pages", keys.SHORTCUT_SWITCHER],
  ["Or link selected text", keys.SHORTCUT_SWITCHER],
  ["Bold", keys.SHORTCUT_BOLD],
  ["Italic", keys.SHORTCUT_ITALIC],
  ["Underline", keys.SHORTCUT_UNDERLINE],
  ["Toggle this sidebar", keys.SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR],
  ["Copy mirror(s) to paste", keys.SHORTCUT_COPY_MIRROR, "Or type (( or Shift+Drag a bullet"],
  ["Jump to previous sibling", keys.SHORTCUT_PREVIOUS_SIBLING],
  ["Jump to next sibling", keys.SHORTCUT_NEXT_SIBLING],
  ["Explode tags", keys.SHORTCUT_EXPLODE_TAGS],
  ["Bullet", keys.SHORTCUT_BULLET],
  ["To do", keys.SHORTCUT_TO_DO],
  ["Heading 1", keys.SHORTCUT_HEADING_1],
  ["Heading 2", keys.SHORTCUT_HEADING_2],
  ["Paragraph", keys.SHORTCUT_PARAGRAPH],
]

/**
 * Stays mounted while the setting is off. That is how the collapsed state outlives switching the
 * card off and on again.
 */
const Sidebar = memo(function ShortcutSidebar() {
  const isOn = useAppStateSelector(state => state?.settings.show_keyboard_shortcuts === true)
  const [isCollapsed, setIsCollapsed] = useState(false)
  const hasRoom = useRoomBesidePage()
  // Without room the page gives up only 18 pixels, even if the user has opened the card. It then
  // lies over the page instead of squeezing it.
  const width = !isOn ? 0 : isCollapsed || !hasRoom ? COLLAPSED_WIDTH : WIDTH

  // Collapses the card when there is no room. The user can still open it, over the page.
  useEffect(() => {
    // Runs when the room appears or vanishes, not at each draw, or the user could never open the
    // card in a narrow window. Room that comes back doesn't open it again.
    if (isOn && !hasRoom) setIsCollapsed(true)
  }, [hasRoom])
  // A layout effect, so that the margin changes before the browser paints and the page isn't seen
  // at its old width beside the new card. It also runs for width 0, which takes the margin away
  // when the card is switched off.
  useLayoutEffect(() => {
    putGlobalStyle("body", { "--right-bar-width": `${width}px` })
    hooks("keyboard-shortcut-sidebar:update", { width }, undefined)
  }, [width])

  return isOn && <Panel isCollapsed={isCollapsed} toggle={() => setIsCollapsed(!isCollapsed)} />
})

/**
 * Reckons with the full width of the open card, whatever its present state. If the answer depended
 * on the collapsed state, collapsing would make room and the two could chase each other.
 */
function useRoomBesidePage(): boolean {
  const left = useAppStateSelector(leftBarOffset)
  // The window's width is no React state, so a resize has to ask for a redraw to have it read
  // again.
  useWindowResize(useRedraw())
  // In a window of 740 pixels without a left bar, 740 - 256 = 484 is enough. A left bar of 296
  // leaves 188, which is below 240.
  return window.innerWidth - left - WIDTH >= LEAST_PAGE_WIDTH
}

/**
 * The handle lies outside the inert part, so it can still be reached when the card is collapsed.
 * The heading calls the same toggle but lies inside that part, so it can only collapse the card.
 */
function Panel({ isCollapsed, toggle }: { isCollapsed: boolean; toggle(): void }) {
  const theme = useTheme()
  const font = useFont()
  const light = theme.sidebarLightTextColor
  return (
    <aside
      aria-label="Keyboard Shortcuts"
      className={cssClass({
        position: "fixed",
        top: `calc(${HEADER_HEIGHT}px + env(safe-area-inset-top))`,
        right: "calc(env(safe-area-inset-right) + var(--scroll-bar-room, 0px))",
        bottom: 0,
        // Over the controls of the rows that it may cover.
        zIndex: 1,
        width: WIDTH - HANDLE_WIDTH,
        background: theme.sidebarBackground,
        // Up to the window's edge while the page has no scroll bar.
        boxShadow: `8px 0 ${theme.sidebarBackground}`,
        color: theme.sidebarTextColor,
        fontFamily: font.fontFamily,
        fontSize: font.uiFontSize,
        transform: isCollapsed ? "translateX(100%)" : "none",
        transition: "transform .2s",
        "@media print": { display: "none" },
      })}
    >
      <button
        type="button"
        aria-label={isCollapsed ? "Show the shortcuts" : "Slide the shortcuts away"}
        aria-expanded={!isCollapsed}
        onMouseDown={keepFocus}
        onClick={toggle}
        className={cssClass({
          position: "absolute",
          top: 0,
          right: "100%",
          width: HANDLE_WIDTH,
          height: "100%",
          padding: 0,
          border: "none",
          borderLeft: theme.sidebarBorder,
          background: theme.sidebarBackground,
          color: light,
          fontSize: 10,
          cursor: "pointer",
          "&:hover": { background: theme.dialogCloseButtonHover },
          ...focusRing,
        })}
      >
        {isCollapsed ? "←" : "→"}
      </button>
      <div
        inert={isCollapsed}
        // So that the keyboard can scroll it.
        tabIndex={0}
        className={cssClass({
          boxSizing: "border-box",
          height: "100%",
          padding: "24px 16px 24px 10px",
          overflowY: "auto",
          outlineOffset: -2,
        })}
      >
        <h2
          onMouseDown={keepFocus}
          onClick={toggle}
          className={cssClass({ margin: "0 0 12px", fontSize: 16, fontWeight: "bold", cursor: "pointer" })}
        >
          Keyboard Shortcuts
        </h2>
        <dl className={cssClass({ margin: 0 })}>
          {rows.map(([name, shortcut, secondLine]) => (
            <div
              key={name}
              className={cssClass({
                display: "grid",
                gridTemplateColumns: "1fr auto",
                columnGap: 16,
                padding: "4px 0",
                lineHeight: "24px",
              })}
            >
              <dt>{name}</dt>
              <dd className={cssClass({ margin: 0, minWidth: 12, color: light })}>{shortcut}</dd>
              {secondLine && (
                <dd
                  className={cssClass({
                    gridColumn: "1 / -1",
                    margin: "-6px 0 0",
                    fontSize: font.helpTextFontSize,
                    color: light,
                  })}
                >
                  {secondLine}
                </dd>
              )}
            </div>
          ))}
        </dl>
      </div>
    </aside>
  )
}
