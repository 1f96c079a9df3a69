/*
 * Leads the user through ten stops and a closing hint. Each stop becomes a step with two triggers:
 * one shows a tooltip when the step starts, the other waits for an event and then moves to the
 * next step by its slug. The first step also sets up the outline before its tooltip. The content
 * has to fit the stops: an item that is to be expanded must begin closed, and one that is to be
 * collapsed must begin open.
 */
import type { Guide, GuideStep } from "../../../model/guide"
import {
  addAtOnce,
  as,
  atStart,
  bold,
  closed,
  italic,
  link,
  named,
  open,
  pause,
  switchOn,
  tooltip,
  video,
  when,
} from "./writing"

const article = (title: string, text: string) => link(`https://en.wikipedia.org/wiki/${title}`, text)

/**
 * Open, because the first stop waits for “collapsed”: on a closed item the click would expand it,
 * and the tour would not move on. The tags are needed too, as the third and fourth stops point at
 * one.
 */
const toDo = open(
  "To do",
  "Send the draft to @Maya #work",
  "Buy a birthday present #home",
  "Ask @Tom about the budget #work #urgent",
  "Book the dentist #home",
  "Prepare Monday’s call with @Lena #work",
  "Fix the bicycle light #home",
)

const website = closed(
  `${bold("New website")} #work @Maya`,
  open(italic("Overview"), "The old site is slow, and nobody finds our prices"),
  open(italic("Outcomes"), "Visitors find the prices in one step", "We can change a page ourselves"),
  open(
    italic("Notes"),
    `Try it on five people first: ${article("Usability_testing", "usability testing")}`,
    `Agree on one way to write: a ${article("Style_guide", "style guide")}`,
  ),
  open(italic("Tasks"), "@Tom collects the texts of the old site"),
)

const lessons = closed(
  `${bold("Learn Plorin")} #home @Sam`,
  open("To learn", video("mirrors", "Mirrors"), video("dates", "Dates"), video("sharing", "Sharing")),
  open("Learning", video("boards", "Boards")),
  open("Learned", video("zoom", "Zooming"), video("tag", "Tags")),
)

/**
 * The attributes and the visible text state the same day separately, so both have to be changed
 * together.
 */
const callDay = '<time startYear="2021" startMonth="6" startDay="14">Mon, Jun 14, 2021</time>'

const move = closed(
  `${bold("Move to Seattle")} #home @Alex`,
  open("Ideas", "Sell the big sofa instead of moving it"),
  open(
    "To do",
    "Give notice on the flat",
    open("Choose a moving company", open(`Call notes ${callDay}`, "They need three weeks’ notice")),
    "Have the mail forwarded",
  ),
  open(
    "In progress",
    `Find a place to live: ${article("List_of_neighborhoods_in_Seattle", "the neighborhoods")}`,
    "Clear out the cellar",
  ),
  open("Done", "Sign the new contract"),
)

/**
 * The ids come back in the stops as class names: “to-do” is found by .gid-to-do. A stop whose id
 * was renamed only here would point at nothing.
 */
const content = [
  named("to-do", toDo),
  named(
    "projects",
    closed("Projects", website, named("learn-guitar", as("board", lessons)), named("seattle", as("board", move))),
  ),
  named(
    "journal",
    closed("Journal", open("The journal adds the current day at its top", "Write under it whatever the day brings")),
  ),
]

/** Each stop points at something and waits for the tracker event that a click there causes. */
const stops = [
  { slug: "intro", selector: ".gid-to-do .expand", event: "collapsed" },
  { slug: "zoomOnToDo", selector: ".gid-to-do .bullet", event: "zoomedIn" },
  { slug: "filterForWork", selector: ".contentTag", event: "tagClicked" },
  { slug: "unFilter", selector: ".contentTag", event: "locationChanged" },
  { slug: "goHome", selector: ".homeButton", event: "zoomedOut" },
  { slug: "expandProjects", selector: ".gid-projects .bullet", event: "zoomedIn" },
  { slug: "expandGuitar", selector: ".gid-learn-guitar .expand", event: "expanded" },
  { slug: "zoomGuitar", selector: ".gid-learn-guitar .bullet", event: "zoomedIn" },
  { slug: "goHomeAgain", selector: ".homeButton", event: "zoomedOut" },
  { slug: "expandJournal", selector: ".gid-journal .expand", event: "expanded" },
]

/**
 * The daily notes come after the content because they target “journal”. “as const” keeps the
 * action type a literal, which would otherwise widen to string in this array.
 */
const setUp = [
  ...switchOn("embedding_third_party", "daily_notes", "dates", "help_button"),
  addAtOnce(content, "ROOT"),
  { actionType: "dailyNotes", target: "journal" } as const,
  pause(1000),
]

/**
 * Waits for no event, so the tour ends here.
 */
const last: GuideStep = {
  slug: "watchVideos",
  triggers: [
    atStart(pause(1000), tooltip({ selector: ".help-button", text: ":click", placement: "top", fixed: true })),
  ],
}

/** A tour of eleven clicks. */
const tour: Guide = [
  ...stops.map(({ slug, selector, event }, place) => ({
    slug,
    triggers: [
      // By name: two such events within the pause would move two steps on.
      when(event, pause(1000), { actionType: "moveToStepBySlug", slug: (stops[place + 1] ?? last).slug }),
      atStart(...(place === 0 ? setUp : []), tooltip({ selector, text: ":click" })),
    ],
  })),
  last,
]

/**
 * Traced from the start: “intro” runs the setup, points at the arrow, and on “collapsed” moves
 * after the pause to “zoomOnToDo”. The tenth stop, “expandJournal”, has no successor in the list,
 * so the fallback leads to “watchVideos”.
 */
export default tour
