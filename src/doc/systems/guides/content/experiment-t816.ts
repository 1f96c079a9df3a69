import { SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR } from "../../../commands/shortcuts"
import { tryOut } from "./explanations"
import {
  addAtOnce,
  appLinks,
  askForHelp,
  bold,
  Click,
  closed,
  key,
  open,
  openItemMenu,
  SHIFT_TAB,
  setUp,
  switchOn,
  TAB,
  video,
} from "./writing"

/** Basic tips and three videos. */
export default setUp(
  ...switchOn("embedding_third_party"),
  addAtOnce([
    open(
      bold("Welcome to Plorin"),
      tryOut.type,
      tryOut.zoom,
      closed(
        `Press ${TAB} to put an item under the one above. The arrow beside this line shows more`,
        "The same arrow hides these lines again",
        "Items can go as deep as you like",
        `${SHIFT_TAB} takes an item out again`,
      ),
      closed(
        `Write # or @ before a word to make a tag. ${Click} one to filter by it: #example`,
        `${Click} it again to see everything: #example`,
      ),
      tryOut.drag,
      openItemMenu,
      `Press ${key(SHORTCUT_TOGGLE_SHORTCUTS_SIDEBAR)} for the keyboard shortcuts`,
      `Use the same outline ${appLinks}`,
      "Would you rather watch? Here are three short videos:",
      video("indent", "Indenting"),
      video("zoom", "Zooming"),
      video("tag", "Tagging"),
      askForHelp,
    ),
  ]),
)
