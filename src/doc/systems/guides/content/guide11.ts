/*
 * Adds the whole introduction as one closed item in a single step, then points a tooltip at that
 * item. The two steps meet in the id “life”: it has to be the same in both, and the tooltip has to
 * come second, since its target does not exist before.
 */
import { comparedToDocuments, nextSteps, tryOut, uses, wayDownTo } from "./explanations"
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

/**
 * The result is spread into the children of “life”, so it has to stay a list.
 */
const introduction = wayDownTo(
  closed(bold("What you can do with it"), ...uses.slice(0, 9)),
  named("features", thingsToTry),
  open(bold("Why not a word processor?"), ...comparedToDocuments),
  open(bold("What next?"), ...nextSteps),
)

/** One item that holds the whole introduction. */
export default setUp(
  addAtOnce([named("life", closed("Your whole life fits into one list", ...introduction))]),
  tooltip({ target: "life", text: ":click this bullet" }),
)
