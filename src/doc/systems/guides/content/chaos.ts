/*
 * Builds a single card of deeply nested items, written from the inside out. `bottom` lies within
 * the template, the template under the last to-do of `practice`, and that under the welcome card.
 * The constants are evaluated as the module loads, so each has to stand before the one that holds
 * it.
 */
import { indent, outdent } from "./explanations"
import {
  addAtOnce,
  as,
  Click,
  click,
  closed,
  ENTER,
  italic,
  named,
  open,
  paragraph,
  setUp,
  switchOnItemTypes,
  todo,
} from "./writing"

/**
 * Its paragraphs are the ninth and lowest level, with the welcome card as the first.
 * content.test.ts counts these levels, so one more or less has to be entered there too.
 */
const bottom = closed(
  `One more bullet. ${Click} it, you have come this far`,
  paragraph("This is the bottom. Well, it is until you add something."),
  paragraph("Every page that you came through was one line on the page before."),
  paragraph("Your own notes can go just as deep, and fold away just as small."),
  paragraph(`${Click} the house at the top, and start a card of your own.`),
)

const template = named(
  "example-project",
  as("board", closed("Rabbit hole #template", open("Way in"), open("Way down", open("Deeper", bottom)), "Way out")),
)

const practice = closed(
  `Good. Now ${click} this one`,
  paragraph(italic("You seem to like bullets. Here is some honest work in between.")),
  todo(`${Click} here, press ${ENTER} and type anything`),
  todo(open(indent, todo(outdent))),
  todo(closed(`${Click} my arrow to see what I hide`, `${Click} it again, I was happy in there`)),
  todo(closed(`Please, please ${click} my bullet`, template)),
)

/** A card that leads ever deeper. */
export default setUp(
  ...switchOnItemTypes,
  addAtOnce(
    [
      named(
        "welcome",
        as(
          "dashboard",
          closed(`Welcome! ${Click} my bullet`, open("There is more in here than it seems", practice), "🐇"),
        ),
      ),
    ],
    "ROOT",
  ),
)
