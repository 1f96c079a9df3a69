/*
 * Types one line into the outline and then adds the introduction under it. The second step finds
 * its place by the id “life”, which the first one gives, so the order of the two matters and the
 * ids have to match.
 */
import { comparedToDocuments, indent, nextSteps, outdent, tryOut, uses, wayDownTo } from "./explanations"
import { addAtOnce, bold, Click, closed, named, open, openItemMenu, setUp, typeIn } from "./writing"

/**
 * Three of the lines written here carry “#try”, so a click on the tag finds more than the line
 * that explains it.
 */
const introduction = wayDownTo(
  open(
    bold("Things to try"),
    tryOut.zoom,
    `${Click} the arrow beside “Things to try” to hide this list, and again to show it`,
    tryOut.type,
    tryOut.enter,
    indent,
    outdent,
    tryOut.drag,
    `${Click} this tag to see only the items that have it: #try`,
    `${tryOut.complete} #try`,
    openItemMenu,
    closed(`Share one item by ${bold("Share")} in its menu`, "Whoever you invite sees that item and nothing else #try"),
  ),
  closed(bold("What you can do with it"), ...uses.slice(0, 9)),
  closed(
    bold("Why not a word processor?"),
    ...comparedToDocuments,
    "To reorder a chapter, you drag one line.",
    "To get an overview, you fold the details away.",
    "To share one part, you don’t have to copy it out.",
  ),
  closed(bold("What next?"), ...nextSteps),
)

/** Types an invitation, and puts the introduction inside it. */
export default setUp(typeIn([named("life", `${Click} the bullet left of this line`)]), addAtOnce(introduction, "life"))
