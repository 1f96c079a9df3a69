/*
 * Builds the tutorial as one tree of plain nodes, with the helpers from "./writing" nested in the
 * shape that the outline will have. Each topic is a constant, put together while the module loads,
 * so the choice between touch and desktop wording is made once, and the key names are set into the
 * texts then. The basics stand directly under the root, and the other topics are gathered in a
 * second branch that carries a guide id. Nothing is written here: welcome.ts hands the finished
 * tree to an action that injects it.
 */
import * as keys from "../../../commands/shortcuts"
import { tryOut } from "./explanations"
import {
  as,
  bold,
  type Child,
  Click,
  click,
  closed,
  ENTER,
  isTouch,
  key,
  named,
  noted,
  open,
  openItemMenu,
  ownLink,
  SHIFT_TAB,
  TAB,
} from "./writing"

/**
 * Gives an array, to be spread among the children, so on touch an entry vanishes without leaving a
 * blank item. The argument is still built there and then dropped.
 */
const onDesktop = (...children: Child[]) => (isTouch ? [] : children)
const onTouch = (...children: Child[]) => (isTouch ? children : [])
/**
 * The result already holds markup, because key escapes the name and makes it bold. Where one line
 * names two shortcuts, only the first goes through here and the second through key, so that
 * "Press" is said once.
 */
const press = (shortcut: string) => `Press ${key(shortcut)}`

/**
 * The first argument of closed is the item's own text, and the rest are its children. The next
 * entry picks the function itself: on touch it is open and its child shows at once, on desktop it
 * is collapsed. Order matters further down: the item about indenting needs a sibling above it to
 * go under, and "Plorin can do much more," runs on into the item after it.
 */
const basics = closed(
  `${bold("The basics:")} ${click} the bullet left of this line`,
  (isTouch ? open : closed)(
    `Any item can hold more items. ${Click} my bullet to see mine`,
    closed(
      `Now that item is the whole page. ${Click} my bullet, too`,
      closed(
        `This goes as deep as you like. ${Click} once more`,
        "That is deep enough for today",
        "The path at the top leads back",
      ),
    ),
  ),
  closed(`${Click} the arrow beside me to see my items in place`, `${Click} it again to hide me`),
  closed(
    isTouch
      ? "Hold an item, then drag it to move it. Expand me to try"
      : "Drag a bullet to move its item. Expand me to try",
    "Move me",
    "Not under me",
    "Under me, please",
  ),
  isTouch ? "Tap the plus in the bottom bar for a new item" : `Click at my end and press ${ENTER} for a new item`,
  isTouch
    ? closed("Tap my text, then the right arrow above the keyboard to indent me", "The left arrow outdents")
    : closed(`Press ${TAB} to put me under the item above`, `${SHIFT_TAB} takes an item out again`),
  openItemMenu,
  "Plorin can do much more,",
  "but this is all that you need to start.",
  `${Click} the house to go home. The templates and the advanced tutorials are waiting there.`,
)

/**
 * The three examples share two tags, so a filter by #fruit should leave Apples and Pears and hide
 * Leeks. In the last entry noted wraps the whole closed item, so the note belongs to the line that
 * explains notes, while "Give me a note" is left without one to practise on.
 */
const tagging = closed(
  "🏷️ Tags and notes",
  closed(
    `A word with # before it is a tag. ${Click} one to filter by it, and again to stop`,
    "Apples #fruit",
    "Leeks #vegetable",
    "Pears #fruit",
  ),
  "A word with @ before it works the same, and is good for people: @Maya",
  closed(tryOut.complete, "Complete me", "And me", "Do it twice to me, and I am back"),
  isTouch
    ? "A completed item is still found by a search"
    : `${press(keys.SHORTCUT_TOGGLE_COMPLETED)} to hide or show completed items`,
  noted(
    closed(
      isTouch
        ? `Choose ${bold("Add note")} in an item’s menu for a note`
        : `${press(keys.SHORTCUT_ADD_NOTE)} for a note under an item`,
      "Give me a note",
    ),
    "This is a note. Only its first line shows until you go into it.",
  ),
)

/**
 * Has no touch wording, because advanced takes it in through onDesktop only. The line about
 * collapsing has to stay a child of the one about expanding, since "the line above" means its
 * parent. The two items to move start in the wrong order, so that a single move puts them right.
 */
const keyboard = closed(
  "⌨️ Without the mouse",
  closed(`${press(keys.SHORTCUT_ZOOM_IN)} to zoom in`, `${press(keys.SHORTCUT_ZOOM_OUT)} to zoom out again`),
  closed(`${press(keys.SHORTCUT_DELETE)} to delete an item with all that is under it`, "Delete me"),
  closed(
    `${press(keys.SHORTCUT_EXPAND)} to expand`,
    `${press(keys.SHORTCUT_COLLAPSE)} in the line above to collapse it`,
  ),
  closed(
    `${press(keys.SHORTCUT_MOVE_UP)} or ${key(keys.SHORTCUT_MOVE_DOWN)} to move an item`,
    "I should be second",
    "I should be first",
  ),
  closed(`${press(keys.SHORTCUT_DUPLICATE)} to duplicate an item`, "Make two of me"),
  `${press(keys.SHORTCUT_HOME)} to go home`,
  `${press(keys.SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR)} to see all shortcuts`,
)

/**
 * On touch the entry about jumping to an item loses both children and becomes a plain line. The
 * last entry quotes this list's title without its emoji, so the two have to be renamed together.
 */
const searching = closed(
  "🔍 Search and navigation",
  closed(
    "The left bar shows your outline as a tree",
    isTouch ? "Open it from the bottom bar" : "Open it with the button at the top left",
    `${Click} an item there to go to it`,
  ),
  closed(
    isTouch ? "Tap the magnifier to search" : `${press("Esc")} to search`,
    "A search looks inside the item that you are zoomed into. At home, that is everything",
    "You can edit what it finds right in the results",
  ),
  closed(
    "Operators narrow a search",
    closed("By the time of a change", `${bold("changed:1d")} finds what changed within a day`),
    closed("By who made it", `${bold("changed-by:others")} finds what other people changed in shared lists`),
  ),
  closed(
    `${Click} the star to keep a page, or a search, at hand`,
    "Starred pages stand in the left bar",
    ...onDesktop(`${press(keys.SHORTCUT_STAR_PAGE)} to star the page that you are on`),
  ),
  closed(
    isTouch
      ? "The left bar is the quickest way between pages"
      : `${press(keys.SHORTCUT_SWITCHER)} to jump to any item by its name`,
    ...onDesktop("A few letters are enough", `${press(keys.SHORTCUT_SWITCH_STARRED)} to switch between starred pages`),
  ),
  closed(`Double-${click} an arrow to expand or collapse everything under it`, "Try it on “Search and navigation”"),
)

/**
 * Stands apart because boards uses it in both branches of a choice. By the rule told there, its
 * four children become the columns Ideas, To do, Doing and Done.
 */
const listToTurn = closed("Zoom into me, and change my layout to Board", "Ideas", "To do", "Doing", "Done")

/**
 * On touch the practice list gets the layout "bullets" set outright, on desktop it carries no
 * layout at all; as works on a copy, so listToTurn itself stays as it is. In the ready board
 * Saturday and Sunday are the columns, Market is a card, and Bread and Tomatoes are the list
 * inside it. These inner items are open, so expanding the board shows them all.
 */
const boards = closed(
  "🗂️ Boards and lists",
  "Any list can be a board. Its items become columns, and theirs become cards",
  isTouch ? as("bullets", listToTurn) : listToTurn,
  "Boards and lists can hold each other",
  as(
    "board",
    closed(
      "Expand me: I am a board with lists in its cards",
      open("Saturday", open("Market", "Bread", "Tomatoes")),
      open("Sunday", "A long walk"),
    ),
  ),
)

/**
 * The same words serve both layouts. In the closed entries the title has to make sense alone,
 * since the detail is hidden until the reader expands it.
 */
const sharing = closed(
  "👥 Sharing",
  "In a shared item, everybody sees each other’s changes as they happen",
  `Choose ${bold("Share")} in an item’s menu. Only that item and what is under it are shared`,
  closed("A link lets in whoever has it", "You choose whether they can view, edit, or also share it with others"),
  closed("An invitation by email lets in one person", "Remove them in the same dialog, and their access ends"),
)

/**
 * "To make one" lists four ways on desktop and two on touch. The later ones begin with "Or", so
 * the way through the menu has to stay first. The path given to ownLink brings its own leading
 * slash, because the parts are joined without adding one.
 */
const mirrors = closed(
  "💠 Mirrors and links",
  closed(
    "A mirror shows one item in a second place",
    closed(
      "To make one",
      `Choose ${bold("Mirror")} in the item’s menu, then paste`,
      `Or type ${bold("((")} where the mirror should go, and search for the item`,
      ...onDesktop(
        `Or press ${key(keys.SHORTCUT_COPY_MIRROR)} in the item, then paste`,
        `Or hold ${key("Shift")} while you drag its bullet`,
      ),
    ),
    "Change it in any of its places, and it changes in all",
    "Deleting a mirror leaves the item in its other places",
    closed("A mirror has a diamond for a bullet", "Its menu tells how many mirrors there are, and where"),
  ),
  closed(
    "Paste an address, and it becomes a link",
    `This one tells ${ownLink("/downloads/", "which Plorin you have")}`,
  ),
  closed(
    "A link can have any text",
    isTouch ? "Tap a link while you edit to change it" : "Point at a link to change it",
    ...onDesktop(`Select some text and press ${key(keys.SHORTCUT_SWITCHER)} to make it a link`),
  ),
  closed(
    "A link can lead to another item",
    `Type ${bold("[[")} and search for it`,
    ...onDesktop(`Or choose ${bold("Copy internal link")} in its menu, then paste`),
  ),
)

/**
 * The title and the entry on printing depend on the same flag, so a touch reader isn't promised
 * printing that the list then leaves out. Change them together.
 */
const exporting = closed(
  isTouch ? "📤 Exporting" : "📤 Exporting and printing",
  closed(`Choose ${bold("Export")} in an item’s menu`, "Take it as formatted text, plain text or OPML"),
  ...onDesktop(closed(`${press(keys.SHORTCUT_PRINT)} to print the page`, "Collapse first what you want to leave out")),
)

/**
 * The line about the template library holds because welcome.ts injects that library beside this
 * tree. A guide that used the tutorial alone would have to reword it, and the last line of the
 * basics too.
 */
const experiments = closed(
  "🧪 Experimental features",
  closed(
    "Some features can be switched on and off",
    `Open the menu and choose ${bold("Settings")}`,
    `They stand under ${bold("Experimental features")}`,
    ...onTouch("Tap a switch to change it", "It holds on all your devices"),
  ),
  closed(
    "Dates",
    closed(
      "Type a date, and Plorin offers to make it a real one",
      isTouch ? "Tap the offer to take it" : `Press ${TAB} to take the offer`,
    ),
    closed("Words work too", "Try today, tomorrow or next week"),
    closed("Search for a date to see what is due", `Try ${bold("today")} or ${bold("this week")}`),
  ),
  closed(
    "Templates",
    `Choose ${bold("Make template")} in an item’s menu`,
    "While the item is collapsed, it shows as a button",
    `${Click} the button for a fresh copy`,
    "The template library at your home has some to start from",
    ...onTouch("Expand the item to change the template"),
  ),
)

/**
 * Readers meet the topics in this order. There are eight on desktop and seven on touch, where the
 * one on the keyboard is left out.
 */
const advanced = closed(
  bold("Advanced tutorials"),
  tagging,
  ...onDesktop(keyboard),
  searching,
  boards,
  sharing,
  mirrors,
  exporting,
  experiments,
)

/**
 * The id has to match the one that welcome.ts gives to star, or the star finds no item. The root
 * is open and both branches are closed, so at first a reader sees the title and two lines.
 */
export const tutorial = open(bold("Welcome to Plorin"), basics, named("advanced_tutorials", advanced))
