import {
  addAtOnce,
  appLinks,
  askForHelp,
  bold,
  Click,
  closed,
  colored,
  isTouch,
  open,
  setUp,
  switchOn,
  video,
} from "./writing"

/** Highlighted tips, and a video for each topic. */
export default setUp(
  ...switchOn("embedding_third_party"),
  addAtOnce(
    [
      open(
        "Getting started",
        colored("bc-yellow", bold("Thank you for trying Plorin.")),
        "Five tips come first, then some short videos.",
        open(
          "Tips",
          `Everything is ${colored("c-yellow", "one endless document")}, so you never have to choose a file`,
          `${Click} a bullet to open its item as a page`,
          "The path at the top shows where you are, and leads back",
          isTouch
            ? `The ${colored("bc-sky", "right arrow")} above the keyboard indents an item, and the ${colored("bc-sky", "left arrow")} outdents it`
            : `${colored("bc-sky", "Tab")} indents an item, and ${colored("bc-sky", "Shift+Tab")} outdents it`,
          `Use the same outline ${appLinks}`,
        ),
        video("tag", "Video: tags"),
        video("search", "Video: searching"),
        video("boards", "Video: boards"),
        video("dates", "Video: dates"),
        video("mirrors", "Video: mirrors"),
        closed(
          "The very basics",
          video("indent", "Video: indenting"),
          video("expand", "Video: expanding and collapsing"),
          video("zoom", "Video: zooming"),
        ),
        `It is better in company: ${video("sharing", "see how to invite somebody")}`,
        askForHelp,
      ),
    ],
    "ROOT",
  ),
)
