/*
 * Draws the bottom sheet of commands for the current item while the state's `sheet` is
 * `SheetKind.More`. Registering adds the sheet to the mobile components, gives other code its
 * `open` and `close`, and pushes one drawing function per entry of `entries`. On each drawing
 * these functions run, and the configuration then picks their elements by key and sorts them into
 * groups. Rows made by `row` close the sheet before they act, while undo and redo leave it open. A
 * line about the state of saving ends the sheet.
 */
import { Fragment, type PropsWithChildren, type ReactElement, type ReactNode, useState } from "react"
import type { Provider } from "../../metal/app"
import { appConfig, ioc, uiDecorators } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import { Icon, type IconName } from "../../org/kit/icons/icon"
import { Spinner } from "../../org/kit/primitives/spinner"
import { ToggleSwitch } from "../../org/kit/primitives/toggle-switch"
import { BottomSheet } from "../../org/kit/sheets/bottom-sheet"
import { bareButton } from "../../org/kit/style/bare-button"
import { COLOR_YELLOW } from "../../org/kit/style/colors"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { SyncState } from "../../org/state/app-state"
import { useAppState, useNotedState } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { toggleCompletedVisibility } from "../commands/completion"
import { collapseAllForItem, expandAllForItem } from "../commands/expansion"
import { deleteProjectsWithWarning } from "../commands/items"
import { mayBeDeleted } from "../shell/item-menu/item-menu-items"
import { layoutOf, mayChangeLayout } from "../shell/item-type-picker"
import { isCurrentLocationStarred, toggleCurrentLocationStarred } from "../starred/starred-locations"
import { scheduleImmediatePollOnNextTick } from "../sync/driver"
import { getTimeSinceLastSave } from "../sync/exchange/all-trees"
import { redo, undo } from "../undo/undo"
import { closeSheet, openSheet, registerMobileComponent, SheetKind } from "./sheets"

declare module "../../metal/keys" {
  interface Services {
    "mobile-more-menu.show-trash-dialog": () => void
  }
  interface SlotProps {
    /** Decorators push pieces. Each is shown where the configuration "mobile-more.menu.groups" names its element's key. */
    "mobile:more:menu-items": { item: Item; pieces: (() => ReactElement)[]; close(): void }
  }
}

/** The sheet with the commands that larger screens keep in their header. */
export const mobileMoreMenuPlugin: Provider = {
  name: "doc/mobile/more-menu",

  register() {
    registerMobileComponent(MobileMoreMenuSheet)
    // The two take effect at different times: `open` changes the state from a timeout after the
    // current event, `close` changes it at once, and only if this sheet is the open one.
    uiDecorators.decorate("mobile:more", (_, next) => next({ open: () => openSheet(SheetKind.More), close }))
    uiDecorators.decorate("mobile:more:menu-items", ({ item, pieces }, next) => {
      // The key sits on a fragment around the entry's result, so `drawGroups` finds an element
      // even for an entry that answers null, false or undefined. That fragment then leaves nothing
      // in the page.
      for (const [key, draw] of Object.entries(entries)) pieces.push(() => <Fragment key={key}>{draw(item)}</Fragment>)
      return next()
    })
  },
}

const close = () => closeSheet(SheetKind.More)

function MobileMoreMenuSheet() {
  const theme = useTheme()
  const { sheet, currentItem: item } = useAppState()
  // This return has to stay below the hooks, which React must meet in the same order on every
  // drawing. Below it, `item` is known to exist, so the entries need no check of their own.
  if (sheet !== SheetKind.More || !item) return null
  // A group whose entries all draw nothing is an empty `div`. Hiding it takes away its padding and
  // its border too, so no stray line is left between the other groups.
  const groupClass = cssClass({
    padding: "4px 0",
    borderTop: `1px solid ${theme.menuSeparator}`,
    "&:empty": { display: "none" },
  })
  // The configuration decides order and grouping, not the order of pushing. With `[["star",
  // "share"], ["trash"]]` there are two groups, the first with two rows. A key that no element has
  // gives undefined, which draws nothing; an element that no group names is not shown; of two
  // elements with one key the first wins. Without a configuration there are no groups at all.
  const drawGroups = (elements: ReactElement[]) =>
    appConfig("mobile-more.menu.groups", []).map(keys => (
      <div key={keys.join()} className={groupClass}>
        {keys.map(key => elements.find(element => element.key === key))}
      </div>
    ))
  return (
    <BottomSheet exit={close}>
      {uiDecorators("mobile:more:menu-items", ({ pieces }) => drawGroups(pieces.map(piece => piece())), {
        item,
        pieces: [],
        close,
      })}
      <SaveStatusLine />
    </BottomSheet>
  )
}

interface RowProps {
  /**
   * A name is drawn as a large gray icon. An element is drawn as it stands, for an icon that needs
   * a colour or pack of its own.
   */
  icon: IconName | ReactElement
  text: string
  onClick(): void
  showArrow?: boolean
  /** For a row that switches something on and off. */
  isOn?: boolean
}

/** Long enough to see the press before the sheet goes. */
const PRESS = 50

/**
 * `isOn` has three cases: undefined makes a plain menu item without a switch, while false and true
 * both make a checkbox item, with the switch off or on. Testing it for truth would lose the switch
 * of a row that is off.
 */
export function MobileMenuRow({ icon, text, onClick, showArrow, isOn, children }: PropsWithChildren<RowProps>) {
  const theme = useTheme()
  const [isPressed, setPressed] = useState(false)
  const look = cssClass({
    ...bareButton,
    gap: 12,
    width: "100%",
    height: 40,
    padding: "0 24px",
    fontSize: 16,
    ...(isPressed && { color: theme.menuSelectedTextColor, background: theme.menuSelectedBackground }),
  })
  const press = () => {
    // A second tap during the 50 milliseconds is dropped, so one press runs `onClick` once.
    if (isPressed) return
    setPressed(true)
    setTimeout(() => {
      // The press ends before `onClick` runs, so a row whose handler leaves it on the screen looks
      // normal and can be tapped again.
      setPressed(false)
      onClick()
    }, PRESS)
  }
  return (
    <button
      type="button"
      role={isOn === undefined ? "menuitem" : "menuitemcheckbox"}
      aria-checked={isOn}
      className={look}
      onClick={press}
    >
      {typeof icon === "string" ? <Icon icon={icon} size="lg" style={{ color: theme.gray3 }} /> : icon}
      <span style={{ flex: 1, textAlign: "start" }}>{text}</span>
      {isOn !== undefined && (
        <span aria-hidden>
          <ToggleSwitch on={isOn} />
        </span>
      )}
      {children}
      {showArrow && <Icon icon="chevron-right" style={{ color: theme.gray3 }} />}
    </button>
  )
}

/** A row that closes the sheet, and then acts. */
const row = (icon: RowProps["icon"], text: string, action: () => unknown, extra?: ReactNode, isOn?: boolean) => (
  <MobileMenuRow
    icon={icon}
    text={text}
    isOn={isOn}
    onClick={() => {
      // Closing sets the state to null at once. An action that calls `openSheet` with a kind, as
      // the text size row does, changes the state later from its timeout, so `sheet` goes from
      // More to null to FontSize and the new sheet is not closed by this call.
      close()
      action()
    }}
  >
    {extra}
  </MobileMenuRow>
)

/**
 * Without an action the answer is undefined and there is no row. This is how a command disappears
 * when nothing provides its service.
 */
const rowIf = (action: (() => unknown) | undefined, icon: IconName, text: string) => action && row(icon, text, action)

/**
 * The keys are the names that the configuration uses. The functions are called while the sheet is
 * being drawn and are not components, so a hook in one would count as the sheet's own; `UndoRedo`
 * is a component because it needs hooks. A falsy answer leaves the entry out.
 */
const entries: Record<string, (item: Item) => ReactNode> = {
  "undo-redo": () => <UndoRedo />,
  "type-picker"(item) {
    // The row shows the layout that the item has now, and is left out where the layout may not be
    // changed.
    const { icon, label } = layoutOf(item)
    const pick = () => {
      trackAppEvent("Global nav: Item Type button clicked")
      updateState({ itemTypePicker: { item, position: { top: 0, left: 0 } } })
    }
    return mayChangeLayout(item) && row(icon, label, pick, <Icon icon="chevron-down" size="sm" />)
  },
  star() {
    if (!isCurrentLocationStarred()) return row("star", "Add to Starred", toggleCurrentLocationStarred)
    const icon = <Icon icon="star" pack="fas" size="lg" style={{ color: COLOR_YELLOW }} />
    return row(icon, "Remove from Starred", toggleCurrentLocationStarred)
  },
  share(item) {
    const dialog = ioc.maybe("share:dialog")
    // Embedding is asked first, so an item that is both embedded and shared reads "Embedded".
    const text = item.isEmbedded() ? "Embedded" : item.sharedInfo ? "Shared" : "Share"
    return dialog && item.isDisplayable() && row("user-friends", text, () => dialog.openForItem(item))
  },
  export(item) {
    // Services are looked up at each drawing and not at registration, so it does not matter
    // whether their provider registers before or after this one.
    const show = ioc.maybe("export:dialog")
    return show && row("file-export", "Export", () => show([item.projectReference]))
  },
  "expand-all": item => row("expand-alt", "Expand all", () => expandAllForItem(item)),
  "collapse-all": item => row("compress-alt", "Collapse all", () => collapseAllForItem(item)),
  delete: item =>
    mayBeDeleted(item) &&
    row("trash-alt", item.isEmbedded() ? "Remove" : "Delete", () =>
      deleteProjectsWithWarning([item], { focusNeighbour: false }),
    ),
  "font-size": () => row("text-size", "Adjust Text Size", () => openSheet(SheetKind.FontSize)),
  "show-complete": () => row("check", "Show completed", toggleCompletedVisibility, null, getAppState().showCompleted),
  settings: () => rowIf(ioc.maybe("settings:dialog"), "cog", "Settings"),
  trash: () => rowIf(ioc.maybe("mobile-more-menu.show-trash-dialog"), "trash-alt", "Trash"),
}

/** The sheet stays open for the next step, and no keyboard comes. */
function UndoRedo() {
  const theme = useTheme()
  // Noted state redraws the buttons after each step. As the sheet stays open, they must be enabled
  // and disabled while the user looks at them.
  const [canUndo, canRedo] = useNotedState("undoRedo")
  const look = cssClass({
    display: "flex",
    "> button": { ...bareButton, flex: 1, gap: 8, height: 40, fontSize: 16 },
    "> button + button": { borderLeft: `1px solid ${theme.menuSeparator}` },
    "> button:enabled:active": { color: theme.menuSelectedTextColor, background: theme.menuSelectedBackground },
    "> button:disabled": { opacity: 0.3 },
  })
  return (
    <div className={look}>
      <button type="button" role="menuitem" disabled={!canUndo} onClick={() => undo(false)}>
        <Icon icon="undo" size="lg" /> Undo
      </button>
      <button type="button" role="menuitem" disabled={!canRedo} onClick={() => redo(false)}>
        <Icon icon="redo" size="lg" /> Redo
      </button>
    </div>
  )
}

/**
 * There are three cases. While syncing there is a spinner and no button. When synced, the line
 * reads "Autosaved: " and has a button only if the app is offline. Any other state reads "Last
 * saved: " and has a button in any case, whose text depends on being offline.
 */
function SaveStatusLine() {
  const theme = useTheme()
  const { isOffline } = useAppState()
  const syncState = useNotedState("syncState")
  const look = cssClass({
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    gap: 6,
    height: 40,
    borderTop: `1px solid ${theme.menuSeparator}`,
    color: theme.gray3,
    fontSize: 12,
    "> button": { ...bareButton, height: "100%", textDecoration: "underline" },
  })
  if (syncState === SyncState.Syncing) {
    return (
      <div className={look}>
        <Spinner size={14} /> Saving...
      </div>
    )
  }
  const isSaved = syncState === SyncState.Synced
  // The text is worked out at drawing time, and no timer here renews it. Only its first letter
  // changes, so "just now" would become "Just now"; an empty text has no match and stays empty.
  const since = getTimeSinceLastSave().replace(/^./, letter => letter.toUpperCase())
  return (
    <div className={look}>
      {isSaved ? "Autosaved: " : "Last saved: "}
      {since}
      {(isOffline || !isSaved) && (
        <button type="button" onClick={scheduleImmediatePollOnNextTick}>
          {isOffline ? "Try saving now" : "Save now"}
        </button>
      )}
    </div>
  )
}
