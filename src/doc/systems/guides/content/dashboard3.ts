/*
 * Lays three cards into the root, shows the root as a dashboard and leads the visitor through it
 * step by step. Every step but the last points a tooltip at something and waits for the event, be
 * it a zoom, a click or an edit, that moves the tour on; the last only shows its tip. The steps
 * find their places by the ids given to the cards and by class names of the page, so changing
 * either leaves a step pointing at nothing.
 */
import type { Guide, GuideAction, GuideTrigger } from "../../../model/guide"
import { tryOut } from "./explanations"
import {
  addAtOnce,
  as,
  atStart,
  bold,
  Click,
  closed,
  isTouch,
  italic,
  named,
  open,
  paragraph,
  pause,
  switchOnItemTypes,
  todo,
  tooltip,
  video,
  when,
} from "./writing"

const introduction = open(
  "What is Plorin?",
  paragraph("One endless list for your notes, tasks and plans. Every item can hold more, and opens as a page."),
  paragraph("It is for anybody with more on their mind than fits on one sheet."),
  paragraph("Give it a few days. It takes that long for the keys to sink in."),
  paragraph(open(bold("The basics"), tryOut.type, tryOut.enter, tryOut.indent, tryOut.expand, tryOut.zoom)),
  paragraph(
    `${isTouch ? "" : `There is more under ${bold("Help")} in the menu. `}For a start, ${video("zoom", "watch how zooming works")}.`,
  ),
)

const project = closed(
  "Project #template",
  paragraph(italic("This project came from a template. Change whatever you like.")),
  paragraph(italic("Any item can be one: choose “Make template” in its menu.")),
  open(
    bold("Goal"),
    paragraph("What will be different when this is done?"),
    "We will measure it by …",
    "It is due on …",
    paragraph(""),
  ),
  open(bold("Inbox"), paragraph("Whatever comes up, before it has a place.")),
  as(
    "board",
    open(
      bold("Tasks"),
      open("Backlog", "Something for later"),
      open("To do", "The next step"),
      open("Doing", "Setting up this project"),
      open("Done", "Getting started"),
    ),
  ),
  open(bold("Journal"), paragraph("What happened, and what you decided.")),
)

/**
 * The ids are part of the tour: the first tooltip has "what-is-plorin" as its target, and
 * NEW_PROJECT looks inside "projects".
 */
const cards = [
  named("what-is-plorin", introduction),
  named("projects", as("dashboard", open("Projects", named("example-project", project)))),
  open("To do", todo("…")),
]

/**
 * Matches only the second child of its parent, so the steps that use it depend on where a new
 * project lands among the others.
 */
const NEW_PROJECT = ".gid-projects .project:nth-child(2)"
const next: GuideAction = { actionType: "moveToNextStep" }
/**
 * The tip waits for 1000 unless a step asks for less, as those that pass 500 do.
 */
const pointAt = (selector: string, text: string, wait = 1000) => atStart(pause(wait), tooltip({ selector, text }))
/**
 * Narrows the general "dom-event" trigger to clicks on what the query matches. The options stand
 * after the spread, so they win over any that when() might set.
 */
const atClickOn = (query: string, ...reactions: GuideAction[]): GuideTrigger => ({
  ...when("dom-event", ...reactions),
  triggerOpts: { event: "click", query },
})

/** Makes the home a dashboard, and leads through it. */
const tour: Guide = [
  {
    slug: "intro",
    triggers: [
      atStart(
        ...switchOnItemTypes,
        { actionType: "rootMetadata", metadata: { layoutMode: "dashboard" } },
        addAtOnce(cards, "ROOT"),
        pause(1000),
        tooltip({ target: "what-is-plorin", text: `${Click} here to open this card` }),
      ),
      when("zoomedIn", next),
    ],
  },
  { triggers: [pointAt(".homeButton", `${Click} here to go back home`), when("zoomedOut", next)] },
  {
    // Touch screens show a dashboard as a list, without that button.
    platform: 2,
    triggers: [
      pointAt(".dashboard-button-top", `${Click} here to add a card`),
      atClickOn(".dashboard-button-top", next),
    ],
  },
  { triggers: [pointAt(".template", `${Click} here to start a project`), atClickOn(".template", pause(500), next)] },
  {
    triggers: [pointAt(`${NEW_PROJECT} .innerContentContainer`, "What are you working on?", 500), when("edit", next)],
  },
  { triggers: [pointAt(`${NEW_PROJECT} .bullet`, `${Click} here to open it`), when("zoomedIn", next)] },
  { triggers: [pointAt(".homeButton", `${Click} here to go back home`, 500), when("zoomedOut", next)] },
  { triggers: [pointAt(".menu.itemTypePickerMenu", "☝️ Any page can be a list, a board or a dashboard")] },
]

export default tour
