/*
 * Starts a presentation whose content is handed over inside the action itself, so no separate step
 * adds it to an outline first.
 */
import { closed, open, setUp } from "./writing"

export const presentationTestContent = [
  open(
    "A talk, one line at a time",
    closed(
      "The button at the lower right shows the next line",
      open("A collapsed item becomes a slide of its own", "An open one grows where it stands"),
      "When a slide is done, the page zooms out again",
    ),
    "And what is left is an ordinary outline",
  ),
]

/** Shows what a presentation does. */
export default setUp({ actionType: "presentation-start", content: presentationTestContent })
