/*
 * Types a practice item with tasks and three projects under “ROOT”, then zooms to whatever was
 * created last. That makes the order binding: the zoom has to follow the typing, with no step
 * between them that creates something else.
 */
import { SHORTCUT_COPY_MIRROR } from "../../../commands/shortcuts"
import { bold, closed, key, numbered, open, setUp, typeIn } from "./writing"

/**
 * The tasks speak of their surroundings: “this very item” is the first one itself, and “the
 * projects below” need the list “Projects” to come after them.
 */
const tasks = numbered(
  closed(
    "Make a mirror of this very item",
    closed(
      "Tip: there are four ways",
      `Choose ${bold("Mirror")} in its menu, then paste`,
      `Press ${key(SHORTCUT_COPY_MIRROR)} in its text, then paste`,
      `Type ${bold("((")} where the mirror should go, and search for the item`,
      `Hold ${key("Shift")} while you drag its bullet`,
    ),
  ),
  "Put the mirror under one of the projects below",
  closed(
    "Change either of the two, and watch the other",
    "Add a word",
    "Add a note",
    "Add an item under it",
    "Complete it",
  ),
  "Delete the mirror. The item stays where it was",
  "That is all: one item, in as many places as you need it",
)

/** Practice with mirrors. */
export default setUp(
  typeIn(
    [
      closed(
        "Try out mirrors",
        open(bold("To do"), ...tasks),
        open("Projects", "The garden", "The trip", "The report"),
      ),
    ],
    "ROOT",
  ),
  // By its id: the home's first child may be something of the user's.
  { actionType: "zoom", target: "most-recently-created" },
)
