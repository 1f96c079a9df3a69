/*
 * Describes nine templates as records and turns them into one outline item. Each record keeps its
 * texts apart from its template; the final mapping gives them all the same shape, with the summary
 * as a note and three sections inside. The result is content only: it is exported as a node, and
 * whoever imports it decides where it goes. The texts are markup, which is why an ampersand in
 * them is written as an entity.
 */
import type { GuideNode } from "../../../model/guide"
import { as, bold, type Child, closed, dayName, link, MONTHS, noted, numbered } from "./writing"

/**
 * The three headings serve twice, as titles of the sections and in the lines that explain them, so
 * both stay alike after a change. The how-to line is the exception: it has “Template” in plain
 * text.
 */
const ABOUT = "<u>About this template</u>"
const INSTRUCTIONS = "<u>Instructions</u>"
const TEMPLATE = "<u>Template</u>"

interface Entry {
  name: string
  summary: string
  about: Child[]
  instructions: Child[]
  /**
   * A single item rather than a list, because the how-to tells the user to duplicate “the item in
   * there”.
   */
  template: GuideNode
}

/**
 * The title goes into the address as it is, so it has to be written with underscores for spaces.
 */
const readMore = (title: string) => `Read ${link(`https://en.wikipedia.org/wiki/${title}`, "more about the method")}`
/**
 * A column given as a plain string starts empty; one given as an item brings its own cards.
 */
const board = (name: string, ...columns: Child[]) => as("board", closed(name, ...columns))

/**
 * Sets the dates, the weekday sums and the title of the bullet journal together, so they can’t
 * drift apart.
 */
const YEAR = 2021

/** The weeks that begin on the month's first three Mondays. */
function weeksOf(month: number): GuideNode[] {
  // The remainder is the number of days from the first of the month to its first Monday, with
  // getDay counting from Sunday as 0. January 1, 2021 is a Friday: (8 - 5) % 7 is 3, so the first
  // Monday is the 4th. A month that begins on a Monday gives 7 % 7, which is 0. Date counts months
  // from zero, hence the minus one; dayName counts them from one.
  const firstMonday = 1 + ((8 - new Date(YEAR, month - 1, 1).getDay()) % 7)
  return [0, 1, 2].map(week => {
    // The latest day possible is 7 + 7 * 2 + 6, the 27th, so three weeks fit into any month, even
    // February, and no day runs over into the next. “Week 1” of January 2021 goes from the 4th to
    // the 10th.
    const days = Array.from({ length: 7 }, (_, day) => dayName(YEAR, month, firstMonday + 7 * week + day))
    return closed(`Week ${week + 1}`, ...days)
  })
}

/**
 * January begins with its weeks and ends with a bare “Week 4”; the other months begin with “For
 * later” instead. The function is handed to map directly, which also passes the index, so a second
 * parameter would silently receive that.
 */
const monthColumn = (month: number) =>
  closed(MONTHS[month - 1]!, ...(month === 1 ? [...weeksOf(month), "Week 4"] : ["For later", ...weeksOf(month)]))

/**
 * The one entry with a computed template: two boards, each with three months as its columns.
 */
const bulletJournal: Entry = {
  name: "📓 Bullet journal",
  summary: "Tasks, notes and events, one short line each.",
  about: [
    "A bullet journal is a diary and a to-do list in one.",
    "You write short lines under each day, and a mark tells what kind of line it is.",
    readMore("Bullet_journal"),
  ],
  instructions: [
    closed(
      "Day by day",
      ...numbered(
        "Change the dates to those of your year",
        "Each morning, zoom into the day",
        closed(
          "Write short lines, with these marks",
          "A task has none",
          "<s>A finished task is completed</s>",
          "- A note begins with a dash",
          "An event has this tag: #e",
          "&gt; A task that you put off begins like this",
        ),
        "In the evening, drag what is left to another day",
        "What has no day yet goes under “For later” in its month",
        "When a month ends, delete what no longer matters",
      ),
    ),
  ],
  template: closed(
    `Bullet journal ${YEAR}`,
    board("January to March", ...[1, 2, 3].map(monthColumn)),
    board("April to June", ...[4, 5, 6].map(monthColumn)),
  ),
}

/**
 * Called once for each column, so the three goals are separate items. The step lines match the
 * instruction to break a goal into three steps.
 */
const goal = (name: string) =>
  closed(`${name} #template`, "Why it matters:", "Due on:", "First step:", "Second step:", "Third step:")

const goals: Entry = {
  name: "🎯 Goal tracking",
  summary: "A few goals, each with a reason, a date and the next steps.",
  about: ["A goal that is written down with its first step is easier to begin.", "The board shows them side by side."],
  instructions: numbered(
    "Press the button in a column for a new goal",
    "Name it so that you can tell when it is reached",
    "Write why it matters, and when it is due",
    "Break it into three steps",
    "Look at the board once a week",
  ),
  template: board(
    "Goals",
    closed("Work", goal("Work goal")),
    closed("Personal", goal("Personal goal")),
    closed("Health", goal("Health goal")),
  ),
}

/**
 * The instructions send items to lists by name, and those names have to agree with the template:
 * six destinations, plus the inbox where everything starts.
 */
const clearHead: Entry = {
  name: "🧠 A clear head",
  summary: "Collect everything, decide once, then do the next thing.",
  about: ["What is written in a place that you trust no longer has to be kept in mind.", readMore("Time_management")],
  instructions: numbered(
    closed(
      "Write everything that is on your mind into the inbox. Think of",
      "work",
      "home",
      "family and friends",
      "money",
      "health",
      "promises that you made",
      "things that you would like to learn",
    ),
    closed(
      "Go through the inbox from the top, and decide on each item",
      "Of no use: delete it",
      "Done in a moment: do it now",
      "One step: move it to “Next actions”",
      "Several steps: move it to “Projects”",
      "Tied to a day: move it to “Calendar”",
      "Up to somebody else: move it to “Waiting for”",
      "Not now: move it to “Someday or maybe”",
    ),
    "Keep what you only want to look up under “References”",
    "Give every project one next action",
    "Work from the calendar first, then from the next actions",
    closed(
      "Once a week",
      "empty the inbox",
      "look at the coming days",
      "ask after what you are waiting for",
      "see whether a “someday” has come",
    ),
    "When your head fills up again, go back to the first step",
  ),
  template: closed(
    "My system",
    "Inbox",
    "Next actions",
    "Projects",
    "Calendar",
    "Waiting for",
    "Someday or maybe",
    "References",
  ),
}

const toDoBoard: Entry = {
  name: "✅ To-do board",
  summary: "Tasks move to the right as their day comes closer.",
  about: [
    "One long list doesn’t tell you what to do today.",
    "Here only one short column does.",
    "The tags in the board’s note filter it.",
  ],
  instructions: numbered(
    "Write new tasks under “Upcoming”",
    "Tag each with one of the tags in the note",
    "In the evening, drag a few to “Tomorrow”",
    "In the morning, drag them on to “Today”",
    "Drag what is finished to “Done”",
  ),
  template: noted(board("To do", "Upcoming", "Tomorrow", "Today", "Done"), "#work #home #errand"),
}

const weekdays = ["Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"]
/**
 * In the order of a walk through the shop, as the entry promises, and not by alphabet.
 */
const aisles = [
  "Fruit",
  "Vegetables",
  "Bread",
  "Milk &amp; eggs",
  "Meat &amp; fish",
  "Pasta &amp; rice",
  "Tins &amp; jars",
  "Oil &amp; spices",
  "Breakfast",
  "Snacks",
  "Drinks",
  "Frozen",
  "Bathroom",
  "Household",
]

/**
 * The item tagged #template lies one level inside “Groceries”: the outer one is taken over once,
 * the inner one serves for each new list.
 */
const groceries: Entry = {
  name: "🛒 Grocery list",
  summary: "A week’s meals, and what to buy for them.",
  about: ["Plan the meals first, and the list writes itself.", "It is sorted like a shop, so you walk through once."],
  instructions: numbered(
    "Press the button for a new list",
    "Write a meal under each day",
    "Put what you need for it under the right heading",
    "Share the list with whoever does the shopping",
    "In the shop, complete each thing as you pick it up",
  ),
  template: closed(
    "Groceries",
    closed("Shopping list #template", closed("Menu", ...weekdays), closed("Grocery list", ...aisles)),
  ),
}

const meetings: Entry = {
  name: "🗣️ Meeting preparation and notes",
  summary: "Go in with an agenda, and come out with what was decided.",
  about: ["When all meetings have the same shape, you know where to write and where to look."],
  instructions: numbered(
    "Press the button for a new meeting",
    "Name it with its subject and its date",
    "Write the agenda beforehand",
    "Take notes while you talk",
    "Afterwards, write down who does what",
  ),
  template: closed(
    "Meetings",
    closed("Meeting #template", closed("Before and during", "Agenda", "Notes"), closed("Afterwards", "Takeaways")),
  ),
}

/**
 * Shared by the team board and by “Progress” in the team projects, so a change reaches both notes.
 */
const TEAM_TAGS = "#urgent #blocked #review"

const teamTasks: Entry = {
  name: "👥 Team tasks",
  summary: "Who is working on what, at a glance.",
  about: ["A shared board saves asking how things stand.", "Everybody sees a card move as it happens."],
  instructions: numbered(
    "Share the board with your team",
    "Write each task as a card under “To do”",
    "Say whose it is with @ and a name",
    "Keep the details inside the card",
    "Drag it to “In progress” when the work begins",
    "Use the tags in the note when it needs attention",
    "Drag it to “Done”, and clear that column each week",
  ),
  template: noted(board("Team tasks", "To do", "In progress", "Done"), TEAM_TAGS),
}

/**
 * No item here is tagged #template: the wiki is taken over once as a whole and then edited, not
 * repeated.
 */
const teamWiki: Entry = {
  name: "📚 Team wiki",
  summary: "The answers to the questions that everybody asks.",
  about: [
    "Write an answer once, and send its link from then on.",
    "Every item is a page, so a line can grow when it needs to.",
    "Whoever finds a mistake can mend it on the spot.",
  ],
  instructions: numbered(
    "Rename the pages to fit your team",
    "Fill in the three that are asked for most",
    "Share the wiki, and let everybody edit",
  ),
  template: closed(
    "Team wiki",
    closed("Onboarding", "Your first day", "Who is who", "Tools and accounts"),
    closed("Goals and key figures", "This year", "This quarter", "How we measure"),
    closed("Processes", "How we plan", "How we decide", "How we release"),
    closed("Employee resources", "Equipment", "Training", "Expenses"),
    closed("Personnel policies", "Working hours", "Holidays", "Sick leave", "Code of conduct"),
  ),
}

/**
 * The instructions call the parts by name, such as “Brief” and “Progress”, so a renamed part needs
 * a new line there too.
 */
const teamProjects: Entry = {
  name: "🚀 Team projects",
  summary: "Each project’s papers, meetings and progress in one place.",
  about: ["Every project has the same three parts.", "Whoever joins late can read up on all of it."],
  instructions: numbered(
    "Press the button for a new project",
    "Name it, and share it with those who work on it",
    "Write the goal under “Brief”",
    "Collect addresses and files under “Links and files”",
    "Press the button under “Meetings” for each meeting",
    "Keep the tasks under “Progress”",
    "Complete the project when it is done",
  ),
  template: closed(
    "Team projects",
    closed(
      "Project #template",
      closed("Resources", "Brief", "Links and files"),
      // No item has this id, so the button copies its own item.
      closed("Meetings", closed("Meeting #use-template:000000000000", "")),
      noted(closed("Progress", "To do", "Doing", "Done"), TEAM_TAGS),
    ),
  ),
}

/**
 * The order here is the order on the page, and a new entry shows up only once it is in this list.
 */
const entries = [bulletJournal, goals, clearHead, toDoBoard, groceries, meetings, teamTasks, teamWiki, teamProjects]

export const templateLibrary = closed(
  bold("Template library"),
  closed(
    "How to use a template",
    ...numbered(
      "Expand the section “Template” of an entry",
      `Choose ${bold("Duplicate")} in the menu of the item in there`,
      "Move the copy to your home",
    ),
  ),
  closed(
    "Every entry has three sections",
    `${ABOUT} tells what it is good for`,
    `${INSTRUCTIONS} tell how to work with it`,
    `${TEMPLATE} holds the thing itself`,
  ),
  ...entries.map(({ name, summary, about, instructions, template }) =>
    noted(
      closed(name, closed(ABOUT, ...about), closed(INSTRUCTIONS, ...instructions), closed(TEMPLATE, template)),
      summary,
    ),
  ),
)
