/*
 * Holds the content of the two feature panes as plain data, built once when the module loads. One
 * list gives the video library its entries, each with a name, a slug and a recording; the other
 * gives the illustrated guide a name, a text and one or more pictures per feature. Two small
 * builders fill in what follows from the slug or the name, so an entry spells out only its
 * exceptions. Shortcut labels are put into the texts at that same moment. The order here is the
 * order on screen, and the first video is the one that a new user starts on.
 */
import { slugify } from "../../../org/util/slugify"
import * as keys from "../../commands/shortcuts/key-labels"
import type { Book } from "./video-library"

/**
 * The recording bears the slug's name unless a third argument says otherwise: "Zooming" with the
 * slug "zoom" gets the videoId "zoom", while the slug "files & images" comes with the videoId
 * "files". The library uses the slug as React key and in the CSS class of the entry's button, so
 * it must be unique within the list. The videoId is what the watch history stores: after a change
 * of it, the video counts as unwatched again for people who have seen it. Each videoId needs a
 * `.webm` file of that name among the help media, which the app test checks.
 */
const video = (name: string, slug: string, videoId = slug): Book => ({ name, slug, videoId })

/** `npm run record-help` makes the videos and pictures that this file names. */
export const featureVideos = [
  video("Indenting", "indent"),
  video("Expand & collapse", "expand"),
  video("Zooming", "zoom"),
  video("Moving", "move"),
  video("Multi-select", "multi-select"),
  video("Tagging", "tag"),
  video("Completing", "complete"),
  video("Notes", "notes"),
  video("Deleting", "delete"),
  video("Undo", "undo"),
  video("Duplicating", "duplicate"),
  video("Colors", "colors"),
  video("Starring", "star"),
  video("Sidebar", "sidebar"),
  video("Searching", "search"),
  video("Files & Images", "files & images", "files"),
  video("Sharing", "sharing"),
  video("Boards", "boards"),
  video("Dates", "dates"),
  video("Mirrors", "mirrors"),
  video("Internal links", "internal links", "internal-links"),
  video("Exporting", "export"),
  video("Printing", "print"),
  video("Settings", "settings"),
]

/** Most features have one picture, which bears their name. */
const feature = (name: string, text: string, pics = [`${slugify(name)}.gif`]) => ({ name, text, pics })

/**
 * A name here does more than head its section. The guide uses it as React key and derives the
 * section's element id from it, so two names must not reduce to the same id. It also decides the
 * default picture: whoever renames a feature must rename the file too, or pass the list of
 * pictures, as "Tagging" does for its two. The names need not agree with those in `featureVideos`:
 * the one video "Zooming" is split here into "Zooming In" and "Zooming Out", and "Jump to-menu"
 * has no video under that name.
 */
export const featureGuide = [
  feature(
    "Indenting",
    `Press [${keys.SHORTCUT_INDENT}] to put an item inside the one above it. [${keys.SHORTCUT_OUTDENT}] takes it out again.`,
  ),
  feature(
    "Expand & collapse",
    `Point at an item and click the arrow beside its bullet to hide or show what is inside. [${keys.SHORTCUT_COLLAPSE}] and [${keys.SHORTCUT_EXPAND}] do the same.`,
    ["expand-n-collapse.gif"],
  ),
  feature(
    "Zooming In",
    `Click a bullet, or press [${keys.SHORTCUT_ZOOM_IN}], and that item becomes the page. Everything else waits out of sight.`,
  ),
  feature(
    "Zooming Out",
    `The top bar shows the way to where you are. Click any name there, or the house to see everything. [${keys.SHORTCUT_ZOOM_OUT}] goes up one level.`,
  ),
  feature(
    "Moving",
    `Drag an item by its bullet, and all that is inside comes along. [${keys.SHORTCUT_MOVE_UP}] and [${keys.SHORTCUT_MOVE_DOWN}] move it one place.`,
  ),
  feature(
    "Multi-select",
    `Drag across several items, or press [${keys.SHORTCUT_SELECT_DOWN}], to select them. Then move, complete, copy or delete them all at once.`,
  ),
  feature(
    "Tagging",
    "Type [#] or [@] before a word to make it a tag. Click a tag to see only the items that have it, and click it again to see all.",
    ["tagging-1.gif", "tagging-2.gif"],
  ),
  feature(
    "Completing",
    `Press [${keys.SHORTCUT_COMPLETE}], or choose “Complete” in the item's menu, to cross it out. The check mark in the top bar hides and shows completed items.`,
  ),
  feature(
    "Notes",
    `Press [${keys.SHORTCUT_ADD_NOTE}] to write a note below an item, and again to leave it. A long note shows in full while you edit it or zoom into its item.`,
  ),
  feature(
    "Deleting",
    `Choose “Delete” in the item's menu, or press [${keys.SHORTCUT_DELETE}]. To get an item back later, open “Trash” in the menu at the top right.`,
  ),
  feature(
    "Undo",
    `[${keys.SHORTCUT_UNDO}] takes back your last change, and [${keys.SHORTCUT_REDO}] makes it again. Both are also in the menu at the top right.`,
  ),
  feature(
    "Duplicating",
    `Choose “Duplicate” in the item's menu, or press [${keys.SHORTCUT_DUPLICATE}]. The copy stands right below, with all that is inside.`,
  ),
  feature(
    "Colors",
    "Select some text, and a small toolbar appears over it. There you can give the text a color or a highlight.",
  ),
  feature(
    "Starring",
    `Zoom into an item and click the star in the top bar, or press [${keys.SHORTCUT_STAR_PAGE}]. Starred pages have their own list in the sidebar.`,
  ),
  feature(
    "Sidebar",
    "The button at the top left opens the sidebar, a map of your outline. Click a name to go there, or drop an item on it to move the item.",
  ),
  feature(
    "Searching",
    "Click the magnifying glass, or press [Esc], and type. The page shows only what matches, and you can edit it as usual. [Esc] brings the rest back.",
  ),
  feature(
    "Files & images",
    "Drop a file on the page, or type [/] and choose “Upload file”. Images show right in the outline.",
    ["files-n-images.gif"],
  ),
  feature(
    "Sharing",
    "Choose “Share” in the item's menu. Invite people by email or make a secret link, and say whether they may edit or only read. They see that item and nothing else.",
  ),
  feature(
    "Boards",
    "Type [/] in an item and choose “Board”: its children become columns, and theirs become cards that you can drag. “Bullets” turns it back.",
  ),
  feature(
    "Jump to-menu",
    `Press [${keys.SHORTCUT_SWITCHER}] and type a few letters of any item. [${keys.KEY_ENTER}] takes you there.`,
  ),
  feature(
    "Dates",
    `Type a day, such as “tomorrow” or “next Friday”, and press [${keys.KEY_TAB}] to make it a date. Search for “this week” to see what is coming.`,
  ),
  feature(
    "Backlinks",
    "Type [ [ ] twice and pick an item to link to it. That item then lists all the places that link to it.",
  ),
  feature(
    "Mirrors",
    "Type [ ( ] twice and pick an item to show it in a second place. It stays one item: change it in either place, and the other follows.",
  ),
  feature(
    "Exporting",
    "Choose “Export” in the item's menu, or “Export all” in the menu at the top right. Copy or download the list as formatted text, plain text or OPML.",
  ),
  feature(
    "Printing",
    `Zoom into what you want on paper, and collapse what you don't. Then press [${keys.SHORTCUT_PRINT}], or choose “Print” in the menu at the top right.`,
  ),
  feature(
    "Settings",
    "Choose “Settings” in the menu at the top right to change the theme, the font, the form of dates and your account.",
  ),
]
