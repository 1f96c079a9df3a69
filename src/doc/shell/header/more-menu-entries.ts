/*
 * Supplies the commands of the header's menu, each registered under a name of its own. The menu
 * looks them up by the keys in its configured groups, drops the hidden ones and draws the rest, so
 * order and grouping are not decided here. Whatever depends on the state is a getter, read anew at
 * each drawing, and the handlers, too, look up the state when they are chosen. Entries that open a
 * feature's dialog hide while that dialog isn't registered.
 */
import { saveEditingContent } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { hostMessenger, requestQuitAndInstall, setDesktopAlwaysOnTop } from "../../../org/host/host-bridge"
import { pageGlobals } from "../../../org/platform/page-globals"
import { shell } from "../../../org/ports/shell"
import { SyncState } from "../../../org/state/app-state"
import { getAppState } from "../../../org/state/store"
import { getUserEmail, isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { toggleCompletedVisibility } from "../../commands/completion"
import { collapseAllForItem, expandAllForItem } from "../../commands/expansion"
import { logoutUser, print } from "../../commands/page"
import {
  SHORTCUT_PRINT,
  SHORTCUT_REDO,
  SHORTCUT_SAVE,
  SHORTCUT_TOGGLE_COMPLETED,
  SHORTCUT_UNDO,
} from "../../commands/shortcuts"
import { getMainProjectTree } from "../../lookups/open-trees"
import { scheduleImmediatePushAndPoll } from "../../sync/driver"
import { getTimeSinceLastSave } from "../../sync/exchange/all-trees"
import { redo, undo } from "../../undo/undo"
import type { MoreMenuEntry } from "../menu-entries"
import { showOfflineLogoutDialog } from "../offline-logout-dialog"
import { showReportProblemDialog } from "../report-problem"
import { SHOW_COMPLETED_MIN_WIDTH } from "./header"

/** The built-in entries of the header's menu. */
const moreMenuProvider: Provider = {
  name: "doc/shell/more-menu",

  register(app) {
    // "editing.undo" becomes "more-menu.editing.undo", and the menu's configuration must use that
    // full name: a key that resolves to nothing is silently left out. The resolver hands out the
    // same object each time, getters included.
    for (const [name, entry] of Object.entries(entries)) app.resolver(`more-menu.${name}`, () => entry)
    shell.bind({ showOfflineLogoutDialog })
  },
}

export default moreMenuProvider

/** Lets the menu close first. */
const PRINT_DELAY = 100

/**
 * A function, since the answer belongs to the main tree of the moment and not to the time when
 * this module loads.
 */
const isReadOnly = () => getMainProjectTree().isReadOnly()

/**
 * Wraps a command so that it finds its item when chosen, not when the entry is made. Without a
 * current item it does nothing.
 */
const onCurrentItem = (action: (item: Item) => void) => () => {
  const { currentItem } = getAppState()
  if (currentItem) action(currentItem)
}

/**
 * Built once, so a plain value in place of a getter would freeze at what it was on loading, and so
 * would a copy made by spreading an entry. Labels must differ among entries shown together,
 * because the menu uses them as React keys.
 */
const entries: Record<string, MoreMenuEntry> = {
  "desktop-new-version": {
    label: "New version ready",
    subtext: "Click to restart and update",
    blueDot: true,
    // Also governs the dot on the closed menu's button, which shows while some entry with
    // `blueDot` isn't hidden.
    get hidden() {
      return !getAppState().desktopUpdateAvailable
    },
    onSelect: requestQuitAndInstall,
  },
  "desktop-pin-as-top-window": {
    icon: "thumbtack",
    get label() {
      return `${getAppState().desktopAppAlwaysOnTop ? "Unpin" : "Pin"} as top window`
    },
    // Without a host messenger the optional chain gives undefined, which hides the entry just as a
    // host without this ability does.
    get hidden() {
      return !hostMessenger()?.canStayOnTop
    },
    onSelect: () => setDesktopAlwaysOnTop(!getAppState().desktopAppAlwaysOnTop),
  },
  share: {
    icon: "user-friends",
    label: "Share",
    get hidden() {
      const item = getAppState().currentItem
      // `onSelect` calls the dialog without checking for it, so the entry must not show while none
      // is registered.
      if (!item || !ioc.maybe("share:dialog")) return true
      return item.isMainDocumentRoot || pageGlobals.READ_ONLY_MAIN_TREE || item.isEmbedded()
    },
    onSelect: onCurrentItem(item => ioc("share:dialog").openForItem(item)),
  },

  "editing.undo": {
    icon: "undo",
    label: "Undo",
    shortcut: SHORTCUT_UNDO,
    get hidden() {
      return isReadOnly()
    },
    // `undoRedo` is a pair: the first place tells whether there is something to undo, the second
    // whether there is something to redo.
    get disabled() {
      return !getAppState().undoRedo[0]
    },
    onSelect: () => void undo(),
  },
  "editing.redo": {
    icon: "redo",
    label: "Redo",
    shortcut: SHORTCUT_REDO,
    get hidden() {
      return isReadOnly()
    },
    get disabled() {
      return !getAppState().undoRedo[1]
    },
    onSelect: () => void redo(),
  },
  "editing.save": {
    icon: "sync",
    label: "Save",
    shortcut: SHORTCUT_SAVE,
    get subtext() {
      // Any state but syncing and synced reads "Last saved", so a page that can't reach the
      // service doesn't claim to have autosaved.
      const { syncState } = getAppState()
      if (syncState === SyncState.Syncing) return "Saving..."
      return `${syncState === SyncState.Synced ? "Autosaved" : "Last saved"} ${getTimeSinceLastSave()}`
    },
    get hidden() {
      return isReadOnly()
    },
    onSelect() {
      // The text still being edited goes first, so that the exchange scheduled next can take it
      // along.
      saveEditingContent()
      scheduleImmediatePushAndPoll()
    },
  },

  "view.expand-all": { icon: "expand-alt", label: "Expand all", onSelect: onCurrentItem(expandAllForItem) },
  "view.collapse-all": { icon: "compress-alt", label: "Collapse all", onSelect: onCurrentItem(collapseAllForItem) },
  "view.print": {
    icon: "print",
    label: "Print",
    shortcut: SHORTCUT_PRINT,
    onSelect: () => void setTimeout(print, PRINT_DELAY),
  },
  "view.export-all": {
    icon: "file-export",
    label: "Export all",
    get hidden() {
      return !ioc.maybe("export:dialog")
    },
    onSelect() {
      // The dialog gets one reference for each child of the root project, not the root itself.
      const references = getMainProjectTree()
        .getRootProject()
        .children.map(item => item.projectReference)
      ioc("export:dialog")(references, true)
    },
  },

  "settings.show-settings-dialog": {
    icon: "cog",
    label: "Settings",
    get hidden() {
      return !isLoggedIn() || !ioc.maybe("settings:dialog")
    },
    onSelect: () => ioc("settings:dialog")(),
  },
  "settings.show-help-dialog": {
    icon: "question-circle",
    label: "Help",
    get hidden() {
      return !ioc.maybe("help:dialog")
    },
    onSelect: () => ioc("help:dialog")(),
  },
  "settings.report-problem": { icon: "bug", label: "Report a problem", onSelect: showReportProblemDialog },
  "settings.show-completed": {
    get icon() {
      return getAppState().showCompleted ? "check-square" : "square"
    },
    label: "Show completed",
    shortcut: SHORTCUT_TOGGLE_COMPLETED,
    // Stands in for the header's button where that has no room: at 700 px the entry is hidden, at
    // 480 it shows. The width is read whenever the menu draws.
    get hidden() {
      return document.body.clientWidth > SHOW_COMPLETED_MIN_WIDTH
    },
    onSelect: () => void toggleCompletedVisibility(),
  },

  "auth.log-out": {
    icon: "sign-out",
    label: "Log out",
    get subtext() {
      return getUserEmail()
    },
    get hidden() {
      return !isLoggedIn()
    },
    onSelect: () => void logoutUser(),
  },
  "auth.sign-up": {
    icon: "sparkles",
    label: "Sign up",
    href: "/signup/",
    // The opposite of the condition for logging out, so the menu offers either that or the two
    // ways in. These two have an `href` and no `onSelect`: they are links, not commands.
    get hidden() {
      return isLoggedIn()
    },
  },
  "auth.log-in": {
    icon: "sign-in",
    label: "Log in",
    href: "/login/",
    get hidden() {
      return isLoggedIn()
    },
  },
}
