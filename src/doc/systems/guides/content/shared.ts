import { addAtOnce, Click, closed, named, open, setUp } from "./writing"

/** A short welcome, for somebody who came for another person's list. */
export default setUp(
  addAtOnce([
    named(
      "welcome",
      open(
        "Welcome to Plorin",
        "This outline is your own. Others see only what you share with them.",
        open(
          `${Click} a bullet to open its item as a document`,
          "What is under it becomes the page",
          "The path at the top leads back",
        ),
        closed("A word with # before it is a #tag", `${Click} one to see only the items that have it`),
      ),
    ),
  ]),
)
