import { SHORTCUT_COMPLETE, SHORTCUT_DELETE, SHORTCUT_DUPLICATE } from "../../../commands/shortcuts"
import { starterOutline } from "./starter-outline"
import { addAtOnce, closed, noted, setUp, typeIn } from "./writing"

/** The starter outline, and ten things to practise. */
export default setUp(
  typeIn(starterOutline),
  addAtOnce([
    noted(closed("Expand me", "There you are. The same arrow hides me again."), "Click the arrow left of my bullet."),
    noted(
      closed("Zoom into me", "Now I am the whole page.", "The house at the top leads back home."),
      "Click my bullet.",
    ),
    noted("Share me", "Point at me, click the three dots and choose Share."),
    noted("Complete me", `Click into my text and press ${SHORTCUT_COMPLETE}.`),
    noted("Duplicate me", `Click into my text and press ${SHORTCUT_DUPLICATE}.`),
    noted("Delete me", `Click into my text and press ${SHORTCUT_DELETE}.`),
    noted("Move me", "Drag my bullet up or down."),
    noted("Add an item after me", "Click at the end of my text and press Enter."),
    noted("Indent me, and outdent me again", "Press Tab, then Shift+Tab."),
    noted("Explore the rest", "Click the bullet of “Welcome to Plorin”."),
  ]),
)
