/*
 * Builds the texts that show shortcuts to the user, such as "⇧⌘Z" on macOS and "Ctrl+Y" elsewhere.
 * The platform flags are read once, while the module loads, so a later change to them leaves the
 * texts as they are. The constants call the small joining helpers at once, which is why those must
 * stand above them. Key tables can't take these texts: canFire rejects "Ctrl+C", for instance,
 * because it wants lowercase names.
 */
import { platformFlags } from "../../../org/platform/flags"

/** How keys are written for the user: as signs on macOS, as words elsewhere. */
const label = (sign: string, word: string) => (platformFlags.macOS ? sign : word)

export const KEY_CTRL = label("⌃", "Ctrl")
export const KEY_ALT = label("⎇", "Alt")
/**
 * The same sign on every platform, unlike its neighbours. In the texts below it appears only on
 * macOS, by way of KEY_PRIMARY_MODIFIER.
 */
export const KEY_COMMAND = "⌘"
export const KEY_SHIFT = label("⇧", "Shift")
const KEY_BACKSPACE = label("⌫", "Backspace")
export const KEY_ENTER = label("↵", "Enter")
export const KEY_TAB = label("⇥", "Tab")
export const KEY_PRIMARY_MODIFIER = platformFlags.macOS ? KEY_COMMAND : KEY_CTRL

/**
 * Signs stand close together, words need a plus: "⌘K" against "Ctrl+K". A single key gets no
 * separator, and an empty list gives an empty text.
 */
export const joinShortcutKeys = (keys: readonly string[]): string => keys.join(platformFlags.macOS ? "" : "+")

// The labels only describe keys. What the keys do stands in the key tables of doc/commands/keys.
const mod = KEY_PRIMARY_MODIFIER
const keys = (...labels: string[]) => joinShortcutKeys(labels)
/** The keys that act on a whole item. */
const onItem = (key: string) => (platformFlags.macOS ? keys(KEY_SHIFT, mod, key) : keys(KEY_ALT, KEY_SHIFT, key))
/** Safari keeps ⌘O, ⌘. and ⌘, for itself. */
const pastSafari = (key: string, usual: string) =>
  platformFlags.safari && platformFlags.macOS ? keys(KEY_SHIFT, mod, key) : usual

export const SHORTCUT_COMPLETE = keys(mod, KEY_ENTER)
export const SHORTCUT_TOGGLE_COMPLETED = pastSafari("O", keys(mod, "O"))
export const SHORTCUT_ADD_NOTE = keys(KEY_SHIFT, KEY_ENTER)
/**
 * The order of the modifiers differs here, not just their form: "⇧⌘⌫" on macOS,
 * "Ctrl+Shift+Backspace" elsewhere.
 */
export const SHORTCUT_DELETE = label(keys(KEY_SHIFT, mod, KEY_BACKSPACE), keys(mod, KEY_SHIFT, KEY_BACKSPACE))
export const SHORTCUT_COPY = keys(mod, "C")
export const SHORTCUT_UNDO = keys(mod, "Z")
export const SHORTCUT_REDO = label(keys(KEY_SHIFT, mod, "Z"), keys(mod, "Y"))
export const SHORTCUT_SAVE = keys(mod, "S")
export const SHORTCUT_PRINT = keys(mod, "P")

/**
 * Has three outcomes: "⇧⌘." in Safari on macOS, "⌘." in other browsers there, and "Alt+→" on other
 * platforms.
 */
export const SHORTCUT_ZOOM_IN = pastSafari(".", label(keys(mod, "."), keys(KEY_ALT, "→")))
export const SHORTCUT_ZOOM_OUT = pastSafari(",", label(keys(mod, ","), keys(KEY_ALT, "←")))
export const SHORTCUT_EXPAND = keys(mod, "↓")
export const SHORTCUT_COLLAPSE = keys(mod, "↑")
export const SHORTCUT_INDENT = keys(KEY_TAB)
export const SHORTCUT_OUTDENT = keys(KEY_SHIFT, KEY_TAB)
export const SHORTCUT_MOVE_UP = onItem("↑")
export const SHORTCUT_MOVE_DOWN = onItem("↓")
export const SHORTCUT_DUPLICATE = onItem("D")
export const SHORTCUT_COPY_MIRROR = onItem("M")
export const SHORTCUT_COPY_INTERNAL_LINK = onItem("L")

export const SHORTCUT_SELECT_UP = keys(KEY_SHIFT, "↑")
export const SHORTCUT_SELECT_DOWN = keys(KEY_SHIFT, "↓")
export const SHORTCUT_SELECT_RANGE_CLICK = keys(KEY_SHIFT, "click")
/**
 * Off macOS, Alt takes the place of the primary modifier: "⌘⇧click" becomes "Alt+Shift+click", not
 * "Ctrl+Shift+click".
 */
export const SHORTCUT_SELECT_MORE_CLICK = keys(label(mod, KEY_ALT), KEY_SHIFT, "click")

export const SHORTCUT_STAR_PAGE = keys(KEY_SHIFT, mod, "8")
export const SHORTCUT_SWITCHER = keys(mod, "K")
export const SHORTCUT_SWITCH_STARRED = keys(mod, ";")
export const SHORTCUT_HOME = keys(mod, "'")
export const SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR = keys(mod, "?")
export const SHORTCUT_PREVIOUS_SIBLING = onItem("9")
export const SHORTCUT_NEXT_SIBLING = onItem("0")
export const SHORTCUT_EXPLODE_TAGS = keys(label(mod, KEY_ALT), "click on tag")

export const SHORTCUT_BOLD = keys(mod, "B")
export const SHORTCUT_ITALIC = keys(mod, "I")
export const SHORTCUT_UNDERLINE = keys(mod, "U")
export const SHORTCUT_BULLET = keys(KEY_ALT, mod, "8")
export const SHORTCUT_TO_DO = keys(KEY_ALT, mod, "9")
export const SHORTCUT_HEADING_1 = keys(KEY_ALT, mod, "1")
export const SHORTCUT_HEADING_2 = keys(KEY_ALT, mod, "2")
export const SHORTCUT_PARAGRAPH = keys(KEY_ALT, mod, "3")
