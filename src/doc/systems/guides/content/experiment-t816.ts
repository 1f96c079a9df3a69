import { indent, outdent, tryOut } from "./explanations"
import {
  addAtOnce,
  appLinks,
  askForHelp,
  bold,
  Click,
  closed,
  open,
  openItemMenu,
  setUp,
  switchOn,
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
        `${indent}. The arrow beside this line shows more`,
        "The same arrow hides these lines again",
        "Items can go as deep as you like",
        outdent,
      ),
      closed(
        `Write # or @ before a word to make a tag. ${Click} one to filter by it: #example`,
        `${Click} it again to see everything: #example`,
      ),
      tryOut.drag,
      openItemMenu,
      tryOut.shortcuts,
      `Use the same outline ${appLinks}`,
      "Would you rather watch? Here are three short videos:",
      video("indent", "Indenting"),
      video("zoom", "Zooming"),
      video("tag", "Tagging"),
      askForHelp,
    ),
  ]),
)
