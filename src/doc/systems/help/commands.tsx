/*
 * Shows the help on basic operations as a list of rows, drawn from one of two constant tables: one
 * for the mobile layout, one for everything else. Each entry holds a title, an explanation and any
 * number of key labels, and `Commands` turns it into a row. Labels can stand in two places, inside
 * the explanation or on a line below it, and `Key` gives both the same look. The tables only
 * describe the shortcuts, so a change here binds no key.
 */
import type { PropsWithChildren, ReactNode } from "react"
import { ToggleRow } from "../../../org/kit/controls/toggle-row"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import * as keys from "../../commands/shortcuts/key-labels"
import { useSettingToggle } from "../../settings/use-setting-toggle"

/** The basic operations, by mouse and by keyboard, or by touch. */
export function Commands() {
  const theme = useTheme()
  // Called in the mobile layout too, although the switch isn't shown there, because hooks must run
  // in the same order on every render.
  const { on, toggle } = useSettingToggle("show_keyboard_shortcuts")
  // The title column takes a quarter of the width but at least 84 pixels: a row of 400 pixels
  // gives it 100, while one of 280 would give only 70 and so gets 84.
  const row = {
    display: "grid",
    gridTemplateColumns: "max(25%, 84px) 1fr",
    padding: "10px 0",
    borderTop: `1px solid ${theme.lineColor}`,
    fontSize: 14,
    lineHeight: "20px",
  }
  // Destructuring gathers whatever follows the body into `shortcuts`, so "Zoom" yields two labels
  // and "Duplicate" an empty array, for which no key line is drawn. The title serves as the React
  // key and must therefore be unique within its table.
  return (
    <>
      <DialogTitle>{platformFlags.mobileLayout ? "Commands" : "Shortcuts"}</DialogTitle>
      {!platformFlags.mobileLayout && (
        <ToggleRow on={on} onClick={toggle}>
          Help me learn the keyboard shortcuts
        </ToggleRow>
      )}
      <dl>
        {(platformFlags.mobileLayout ? touchCommands : commands).map(([title, body, ...shortcuts]) => (
          <div key={title} className={cssClass(row)}>
            <dt className={cssClass({ paddingRight: 12, fontWeight: "bold" })}>{title}</dt>
            <dd>
              <div>{body}</div>
              {shortcuts.length > 0 && <Key>{shortcuts.join(" ")}</Key>}
            </dd>
          </div>
        ))}
      </dl>
    </>
  )
}

/**
 * Several labels arrive as one string joined by spaces, and the word spacing of 8 pixels is what
 * sets them apart. A label that contains a space itself is spread in the same way. The font is
 * inherited because browsers show `kbd` in a monospaced one.
 */
function Key({ children }: PropsWithChildren) {
  const look = { color: useTheme().noteColor, fontFamily: "inherit", fontSize: 12, wordSpacing: 8 }
  return <kbd className={cssClass(look)}>{children}</kbd>
}

/**
 * The body may be null, as in the last entry of `commands`, where the key line alone says
 * everything.
 */
type Command = [title: string, body: ReactNode, ...shortcuts: string[]]

/**
 * Built once when the module loads, so the labels are read then and not on each render. The `Key`
 * elements inside are only descriptions at that point; their theme hook runs later, when
 * `Commands` renders them. Where the keys need words to tell them apart, as in "Change indent",
 * they stand in the body and no trailing labels follow. The order here is the order on screen.
 */
const commands: Command[] = [
  [
    "Add and edit",
    <>
      Click anywhere and type, as in a word processor. <Key>{keys.KEY_ENTER}</Key> adds a new item.
    </>,
  ],
  ["Show controls", "Point at an item's bullet. The three dots that appear beside it open the item's menu."],
  [
    "Zoom",
    "Click an item's bullet to zoom in. In the top bar, click the house to zoom all the way out, or a name to zoom out to that item.",
    keys.SHORTCUT_ZOOM_IN,
    keys.SHORTCUT_ZOOM_OUT,
  ],
  [
    "Expand / collapse",
    "Point at an item and click the arrow beside its bullet.",
    keys.SHORTCUT_EXPAND,
    keys.SHORTCUT_COLLAPSE,
  ],
  [
    "Change indent",
    <>
      Increase the indent with <Key>{keys.SHORTCUT_INDENT}</Key>
      <br />
      Decrease it with <Key>{keys.SHORTCUT_OUTDENT}</Key>
    </>,
  ],
  ["Move", "Drag an item by its bullet and drop it where it belongs.", keys.SHORTCUT_MOVE_UP, keys.SHORTCUT_MOVE_DOWN],
  ["Add a note", "Choose “Add note” in the item's menu.", keys.SHORTCUT_ADD_NOTE],
  ["Complete", "Choose “Complete” in the item's menu.", keys.SHORTCUT_COMPLETE],
  ["Delete", "Choose “Delete” in the item's menu.", keys.SHORTCUT_DELETE],
  [
    "Search",
    "Type in the search box in the top bar to find what is inside the open page. The “x” in the box leaves the search.",
    "esc",
  ],
  [
    "Select multiple items",
    "Drag across items to select them. The menu that pops up and the usual shortcuts then act on all of them. You can also move, cut, copy and paste them.",
    keys.SHORTCUT_SELECT_UP,
    keys.SHORTCUT_SELECT_DOWN,
    keys.SHORTCUT_SELECT_RANGE_CLICK,
    keys.SHORTCUT_SELECT_MORE_CLICK,
  ],
  ["Show/hide completed items", "Click the check mark in the top bar.", keys.SHORTCUT_TOGGLE_COMPLETED],
  [
    "Star and switch pages",
    <>
      The star in the top bar, or <Key>{keys.SHORTCUT_STAR_PAGE}</Key>, stars the page that you are on. The button at
      the top left opens the sidebar, where a click takes you to a starred page. Or press{" "}
      <Key>{keys.SHORTCUT_SWITCH_STARRED}</Key>: hold <Key>{keys.KEY_PRIMARY_MODIFIER}</Key> and press the other key
      until you reach the page.
    </>,
  ],
  [
    "Bold / italic / Underline",
    "Select text and press the shortcut to turn the format on or off, or press it while you type.",
    keys.SHORTCUT_BOLD,
    keys.SHORTCUT_ITALIC,
    keys.SHORTCUT_UNDERLINE,
  ],
  ["Share and Collaborate", "Choose “Share” in the item's menu to let others read a list or work on it with you."],
  ["Duplicate", "Choose “Duplicate” in the item's menu. The copy stands right below the item."],
  [
    "Export",
    "Choose “Export” in the item's menu, then copy the text into another program. “Export all” in the menu at the top right exports every list.",
  ],
  ["Import", "Copy a list in another program, or the whole text of an OPML file, and paste it here."],
  ["Show keyboard shortcuts", null, keys.SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR],
]

/**
 * No entry has trailing labels, so these rows never get a key line. Several operations share a row
 * where one gesture or menu leads to them, so the titles don't match those of `commands` one to
 * one, and a changed operation may need its text adapted in both tables.
 */
const touchCommands: Command[] = [
  ["Add and edit", "Tap a text and type. The keyboard's Enter key adds a new item."],
  [
    "Zoom",
    "Tap an item's bullet to zoom in. In the top bar, tap the house to zoom all the way out, or a name to zoom out to that item.",
  ],
  ["Expand / collapse", "Tap the arrow beside an item."],
  ["Change indent", "While you type, tap one of the two arrows above the keyboard."],
  ["Move", "Hold your finger on an item, then drag it where it belongs."],
  ["Add a note", "While you type, tap the pencil above the keyboard."],
  ["Complete", "Swipe the item to the right."],
  [
    "Delete, duplicate, share",
    "Swipe the item to the left, then tap the button. The three dots show all that you can do with the item.",
  ],
  ["Bold / italic / Underline", "Select text and tap the letter above the keyboard, or tap it before you type."],
  ["Search", "Tap the magnifying glass at the bottom."],
  ["Undo, star, export", "Open the menu at the top right. It also shows or hides completed items."],
]
