/*
 * Builds the outline that a new user starts with, as plain data: no step is run here. Small
 * helpers shape the recurring parts, the sections are constants, and “starterOutline” nests them
 * under one welcome item. The constants are evaluated from top to bottom, so a section has to
 * stand above whatever includes it. The onboarding guide types the result and then refers to
 * “welcome”, “powerful” and “features”, so these ids can’t be changed here alone.
 */
import type { GuideNode } from "../../../model/guide"
import { comparedToDocuments, nextSteps, tryOut, uses } from "./explanations"
import {
  appLinks,
  askForHelp,
  bold,
  type Child,
  Click,
  closed,
  dayName,
  italic,
  MONTHS,
  named,
  open,
  openItemMenu,
} from "./writing"

/**
 * Gives a heading that has no example text a line under it, for the user to write over.
 */
const PLACEHOLDER = "…"

/**
 * The explanation becomes the first child, above the others. Without further children the item
 * still has that one line, as “🎯 Goals” does.
 */
const explained = (name: string, explanation: string, ...children: Child[]) =>
  closed(name, italic(explanation), ...children)
const year = (name: string) => closed(name, ...MONTHS)
/**
 * The first year comes ready-made, so the caller decides how it looks: “Work” passes an open 2022,
 * “Life” a closed one. The two later years are built anew at each call.
 */
const calendar = (first: GuideNode) =>
  explained(
    "✅ To do",
    "Put each task under the month in which it is due. A year folds into one line.",
    first,
    year("2023"),
    year("2024"),
  )

/**
 * “#today” also stands on a follow-up in the meetings example, so the click suggested here finds
 * an item far from this list too. The last line needs the example to stay below this list within
 * “powerful”.
 */
const thingsToTry = open(
  bold("Things to try"),
  tryOut.zoom,
  tryOut.expand,
  tryOut.type,
  tryOut.enter,
  tryOut.indent,
  `${Click} this tag to see only the items that have it, and again to see all: #today`,
  tryOut.drag,
  openItemMenu,
  `Use the same outline ${appLinks} #today`,
  closed(
    `Share one item, and nothing else, by ${bold("Share")} in its menu`,
    "Whoever you invite sees your changes as you make them, and can call on @you by name #idea",
  ),
  tryOut.shortcuts,
  "Scroll down for an example of a whole account",
)

/**
 * The examples follow their own advice: January 10 stands above January 3, and only the newer one
 * is open. Months count from one, so dayName(2022, 1, 10) is a day in January.
 */
const meetings = explained(
  "👥 Meetings",
  "One item for each meeting. For one that repeats, put the newest date on top.",
  open(
    "Examples",
    closed(
      "Weekly team meeting",
      open(
        dayName(2022, 1, 10),
        closed("Agenda", "What did the first testers say?", "Who writes the announcement?"),
        closed("Follow-ups", "@Maya sums up the feedback", "@Tom drafts the announcement"),
        closed("Notes", PLACEHOLDER),
      ),
      closed(
        dayName(2022, 1, 3),
        closed("Agenda", "Goals for the quarter", "A date for the launch"),
        closed(
          "Follow-ups",
          "@Maya finds five testers",
          "@Tom asks the printer for a price",
          "@Lena goes through the budget with @you #money #today",
          "@Sam books the room for the launch",
        ),
        closed("Notes", PLACEHOLDER),
      ),
    ),
    closed(
      "First call with the printer",
      closed("Purpose", "Learn whether they can deliver by March"),
      closed("Questions", "What do 500 copies cost?", "When do they need the files?"),
      closed("Follow-ups", "Send them a sample page"),
      closed("Notes", PLACEHOLDER),
    ),
  ),
)

const work = closed(
  "💼 Work",
  explained("🎯 Goals", "The few things that would make this a good year."),
  explained("📂 Projects", "One item for each project. Zoom in, and it has the page to itself."),
  calendar(open("2022", ...MONTHS)),
  named("meetings", meetings),
  explained("💡 Ideas", "Write them down now, and judge them later."),
  explained("📋 Templates", "Lists that you need again and again. Duplicate one from its menu."),
)

/**
 * Each entry becomes a heading in the packing list with a placeholder under it, so a new category
 * needs only its name here.
 */
const packing = ["Papers", "Clothes", "Shoes", "Washbag", "Medicine", "Chargers", "For the way"]

const life = explained(
  "🏡 Life",
  "The same ideas as at work, for everything else.",
  calendar(year("2022")),
  explained("📂 Projects", "The garden, the move, the birthday party."),
  explained("🛒 Shopping list", "Share it with whoever else does the shopping.", PLACEHOLDER),
  closed(
    "✈️ Trips",
    open(
      "A trip to duplicate",
      open(
        "Planning",
        "Choose the dates",
        "Set a budget",
        "Book the journey",
        "Book a place to stay",
        "Check that the passports are valid",
        "List what you want to see",
        "Find somebody to water the plants",
      ),
      closed("Packing list", ...packing.map(category => open(category, PLACEHOLDER))),
    ),
  ),
  explained("🍲 Recipes", "One item for each dish. Search for an ingredient to find what to cook."),
  closed("🩺 Health", closed("Doctors’ visits", PLACEHOLDER), closed("Food log", PLACEHOLDER)),
  closed("📚 Books to read", PLACEHOLDER),
  closed("🎬 Things to watch", PLACEHOLDER),
)

/**
 * January is written out by hand, and slice(1) supplies the months from February on; the whole of
 * MONTHS would list January twice. The entry shares its day with the older team meeting, which has
 * the date for the launch on its agenda.
 */
const journal = closed(
  "📓 Journal",
  open(
    "2022",
    open(
      "January",
      closed(
        dayName(2022, 1, 3),
        open("Personal", "Walked to the office, and arrived awake for once."),
        open("Work", "We have a date for the launch.", "I said yes too quickly to the extra report."),
        open("The children", "Nora read a whole page aloud by herself."),
      ),
    ),
    ...MONTHS.slice(1),
  ),
  year("2023"),
  year("2024"),
)

/**
 * One item around all the sections, so that the user can delete the whole example at once.
 */
const example = open(
  bold("An example of a whole account"),
  italic("This is one way among many. Keep what you like, and delete the rest."),
  named("inbox", explained("📝 Notepad", "Catch things here as they come, and drag them to their place later.")),
  named("work", work),
  life,
  journal,
  named("resources", explained("🔗 Links", "Paste an address and it becomes a link. Add a word on why you kept it.")),
)

/** A new user's first outline: three lines, with everything else one click away. */
export const starterOutline: GuideNode[] = [
  named(
    "welcome",
    closed(
      "Welcome to Plorin",
      "Plorin is one endless list, and every item in it is also a document.",
      `${Click} the bullet of an item to open it as a page of its own.`,
      named(
        "powerful",
        closed(
          "That is the whole #idea, and it goes a long way. Look inside this one.",
          "You have just zoomed in. However many notes you keep, you can always look at only one.",
          named("features", thingsToTry),
          open(bold("Why not a word processor?"), ...comparedToDocuments),
          example,
          open(bold("What you can do with it"), italic("All of these begin as one line."), ...uses),
          open(bold("What next?"), nextSteps[0]!, askForHelp),
        ),
      ),
    ),
  ),
]
