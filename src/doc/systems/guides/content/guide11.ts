import { comparedToDocuments, nextSteps, theModel, tryOut, uses } from "./explanations"
import { addAtOnce, appLinks, bold, Click, closed, italic, named, open, openItemMenu, setUp, tooltip } from "./writing"

const thingsToTry = open(
  bold("Things to try"),
  italic("Try them right here. Undo takes back any mistake."),
  tryOut.zoom,
  tryOut.expand,
  tryOut.type,
  tryOut.enter,
  tryOut.indent,
  `${Click} this tag to see only the items that have it: #today`,
  tryOut.drag,
  tryOut.complete,
  openItemMenu,
  `Use the same outline ${appLinks} #today`,
  closed(`Share one item by ${bold("Share")} in its menu`, "Whoever you invite can call on @you by name"),
  tryOut.shortcuts,
)

const inside = closed(
  `${Click} this bullet, too`,
  "You are two levels down, and the rest of the list is out of your way.",
  "The path at the top shows where you are, and leads back.",
  open(
    "Here is what that is good for",
    closed(bold("What you can do with it"), ...uses.slice(0, 9)),
    named("features", thingsToTry),
    open(bold("Why not a word processor?"), ...comparedToDocuments),
    open(bold("What next?"), ...nextSteps),
  ),
)

/** One item that holds the whole introduction. */
export default setUp(
  addAtOnce([named("life", closed("Your whole life fits into one list", ...theModel, inside))]),
  tooltip({ target: "life", text: ":click this bullet" }),
)
