import { addAtOnce, bold, closed, noted, open, setUp } from "./writing"

/** One item for each gesture of a touch screen. */
export default setUp(
  addAtOnce([
    open(
      bold("Welcome to Plorin"),
      noted(closed("Expand me", "There you are. The same arrow hides me again."), "Tap the arrow beside me."),
      noted(closed("Zoom into me", "Now I am the whole page. The house leads back home."), "Tap my bullet."),
      noted("Share me", "Swipe me to the left and tap the share button."),
      noted("Complete me", "Swipe me to the right."),
      noted("Duplicate me", "Swipe me to the left and tap the duplicate button."),
      noted("Delete me", "Swipe me to the left and tap the bin."),
      noted("Move me", "Hold your finger on me, then drag."),
    ),
  ]),
)
