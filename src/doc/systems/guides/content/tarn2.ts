/*
 * Adds one welcome page with the basics and three templates, then zooms into it. The item types
 * are switched on before the page arrives, since it uses boards, a dashboard, paragraphs and
 * to-dos. The zoom comes last because it needs the id “welcome” to exist.
 */
import { tryOut } from "./explanations"
import {
  addAtOnce,
  appLinks,
  as,
  bold,
  Click,
  closed,
  italic,
  MONTHS,
  named,
  noted,
  open,
  paragraph,
  setUp,
  switchOnItemTypes,
  todo,
  zoom,
} from "./writing"

/**
 * The same value stands at five places in the page, so a change here shows in all of them, and an
 * id given to it would no longer be unique.
 */
const gap = paragraph("")

/**
 * The calendar runs across the turn of the year: slice(10) gives November and December, slice(0,
 * 7) January to July, nine months in a row.
 */
const project = closed(
  "Project #template",
  noted("Inbox", "Whatever comes up, before it has a place."),
  noted(as("dashboard", closed("Calendar", ...MONTHS.slice(10), ...MONTHS.slice(0, 7))), "What is due in which month."),
  noted(
    as("board", open("Tasks", open("To do", todo("Say what done means")), open("Doing", ""), "Done")),
    "Drag a card to the right as the work moves on.",
  ),
  noted("Notes", "Decisions, and the reasons for them."),
)

const toDoList = closed(
  "To-do list #template",
  noted("Ideas", "Write them down now, and judge them later."),
  as(
    "board",
    open(
      "To do",
      open("Someday", todo("Something that can wait")),
      open("This week", todo("Something that can’t wait long")),
      open("Today", todo("The one thing that matters")),
    ),
  ),
  "Projects",
  "Resources",
  "Archive",
)

const notebook = closed(
  "Notebook #template",
  noted("Inbox", "New notes land here."),
  noted("Projects", "Things that will be finished one day."),
  noted("Areas", "Things that you look after for good."),
  noted(closed("Resources", "Home", "Family", "Hobbies", "Health", "Work"), "What you may want to look up."),
  noted("Archives", "Done with, but still found by a search."),
)

/**
 * Each template sits directly under the sentence that it answers, because the text sends the
 * reader to a button “under it”.
 */
const welcome = open(
  "Welcome to Plorin",
  paragraph("Plorin is one endless list for your notes, tasks and plans. Any item can hold more."),
  gap,
  open(
    bold("Get started"),
    tryOut.type,
    tryOut.enter,
    tryOut.indent,
    tryOut.expand,
    closed(`${Click} my bullet to zoom in`, "The house at the top leads back home"),
    `Use the same outline ${appLinks}`,
    "Then pick one of the templates below",
  ),
  gap,
  open(
    bold("What brings you here?"),
    paragraph(italic("Find the sentence that sounds like you.")),
    paragraph(italic("The button under it makes a copy that is yours to change.")),
    gap,
    paragraph(open("“My project has more parts than I can keep in my head.”", project)),
    gap,
    paragraph(open("“I have too much to do, and don’t know where to begin.”", toDoList)),
    gap,
    paragraph(open("“My notes are everywhere, and I never find them again.”", notebook)),
  ),
)

/** The basics, and a template for each of three common troubles. */
export default setUp(...switchOnItemTypes, addAtOnce([named("welcome", welcome)], "ROOT"), zoom("welcome"))
