/*
 * Builds the outlines that the template browser offers, with blank items where the user is to
 * write. The trees are nested calls of the helpers from published-guide, and `template` turns each
 * into a guide that injects its tree and zooms into it. Parts that are needed again and again,
 * such as a week, a meeting or a recipe, go through `button`, which tags the item's name and folds
 * it; hints about them therefore sit on an item around the button. The array is built once, at
 * load, and shared by all requests. Its order is the order of the list, where the examples follow
 * it.
 */
import type { GuideNode } from "../../doc/model/guide"
import { as, type Child, guideThatAdds, item, noted, type PublishedGuide, section, todos } from "./published-guide"

/** Shows as the button "+ New <name>". A note on it would come along into every copy. */
const button = (name: string, ...children: Child[]) => ({ ...item(`${name} #template`, ...children), collapsed: true })

/**
 * Passes "CURRENT" as the target, where the examples pass "ROOT", and adds no note of its own:
 * what the top item says is up to the entry. The slug is given bare and gets its prefix here, so
 * "journal" is served as "browser-journal", a name the tests rely on. The title comes from the
 * name of `top`, also when that is wrapped: `as` and `noted` copy the item with its name, so the
 * first entry is listed as "Project board". Changing a slug changes the path under which the guide
 * is loaded.
 */
const template = (slug: string, description: string, top: GuideNode) =>
  guideThatAdds(top, `browser-${slug}`, description, "CURRENT")

/** What the template browser offers. */
export const templates: PublishedGuide[] = [
  template(
    "project-board",
    "Move the work of one project from idea to done.",
    as(
      "board",
      item(
        "Project board",
        item("Ideas", noted("Drag it on when its turn comes.", "Collect everything that might need doing")),
        item(
          "Next",
          item("Agree on the goal", ...todos("Say in one sentence what done means", "Set a date", "Name who decides")),
          "Split the goal into tasks of a day or less",
        ),
        item("In progress", noted("Finish one before you start another.", "Keep at most three cards here")),
        item("Done", "Set up the board"),
      ),
    ),
  ),
  template(
    "weekly-planner",
    "Three priorities, a list for each day, and a look back.",
    noted(
      "Click the button at the start of each week. Expand it to change what a week contains.",
      item(
        "Weekly planner",
        button(
          "Week",
          section("The three things that matter most", ...todos("", "", "")),
          section(
            "Days",
            ...["Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Weekend"].map(day => item(day, ...todos(""))),
          ),
          section(
            "Looking back",
            item("What went well?", ""),
            item("What got in the way?", ""),
            item("What moves to next week?", ""),
          ),
        ),
        noted("What has no week yet.", section("Later", ...todos(""))),
      ),
    ),
  ),
  template(
    "meeting-notes",
    "Agenda, decisions and who does what, for every meeting.",
    item(
      "Meeting notes",
      noted("Add topics as they come up, and move them into the agenda.", section("To bring up next time", "")),
      noted(
        "The newest meeting stands right below the button.",
        section(
          "Meetings",
          button(
            "Meeting",
            item("<b>Who was there</b>", ""),
            item("<b>Agenda</b>", ""),
            item("<b>Decisions</b>", ""),
            noted("Give each an owner and a date.", item("<b>Action items</b>", ...todos(""))),
          ),
        ),
      ),
    ),
  ),
  template(
    "task-system",
    "Get everything out of your head, then sort it once a day.",
    item(
      "Tasks and projects",
      noted("Write it down now, sort it later. Type “/move” to file an item.", section("Inbox", "")),
      noted(
        "Tag what you can only do in one place, and click the tag when you are there.",
        section("Next actions", ...todos("Empty the inbox #daily", "Write down what is on my mind #home")),
      ),
      noted("Who owes you what, and since when.", section("Waiting for", "")),
      section("Projects", button("Project", item("Done means", ""), item("Steps", ...todos("")), item("Notes", ""))),
      section("Someday", ""),
      section(
        "Reviews",
        button(
          "Weekly review",
          ...todos(
            "Empty the inbox",
            "Look through last week's and next week's calendar",
            "Give every project a next action",
            "Follow up on what I am waiting for",
            "Pick something from Someday, or drop it",
          ),
        ),
      ),
    ),
  ),
  template(
    "journal",
    "A few minutes of writing each morning and evening.",
    noted(
      "Click the button each morning, and name the entry after the day.",
      item(
        "Journal",
        button(
          "Entry",
          section("Morning", item("I am grateful for", ""), item("Today will be a good day if", "")),
          section("Evening", item("The best moment", ""), item("What I learned", ""), item("On my mind", as("p", ""))),
        ),
      ),
    ),
  ),
  template(
    "trip-planner",
    "Bookings, a plan for each day and a packing list.",
    item(
      "Trip planner",
      noted(
        "Keep each booking number in the item's note.",
        section("Bookings", ...todos("Travel there and back", "A place to stay", "Getting around", "Travel insurance")),
      ),
      section("Days", button("Day", item("Morning", ""), item("Afternoon", ""), item("Evening", ""))),
      section("Worth seeing, doing and eating", ""),
      section(
        "Packing list",
        item("Papers", ...todos("Passport or ID", "Tickets", "Cards and some cash")),
        item("Clothes", ...todos("Underwear and socks", "Something warm", "Rain jacket", "Comfortable shoes")),
        item("Wash bag", ...todos("Toothbrush", "Medicines", "Sunscreen")),
        item("Devices", ...todos("Phone and charger", "Plug adapter", "Headphones")),
      ),
      section(
        "Before leaving",
        ...todos("Check in", "Download maps", "Water the plants", "Take out the rubbish", "Close the windows"),
      ),
    ),
  ),
  template(
    "reading-list",
    "What to read next, and what you took from each book.",
    item(
      "Reading list",
      section(
        "To read",
        button(
          "Book",
          item("Author", ""),
          item("Recommended by", ""),
          item("Main ideas", ""),
          item("Passages to keep", ""),
          item("What I will do differently", ...todos("")),
        ),
      ),
      noted("Drag a book here when you open it.", section("Reading now")),
      noted("Tag the best ones #favourite.", section("Finished")),
    ),
  ),
  template(
    "meal-planner",
    "The week's dinners, your recipes and one shopping list.",
    item(
      "Meal planner",
      noted(
        "Type “((” to show one of your recipes under a day.",
        section("This week", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"),
      ),
      section(
        "Shopping list",
        ...["Fruit and vegetables", "Fridge", "Cupboard", "Household"].map(shelf => item(shelf, ...todos(""))),
      ),
      section("Recipes", button("Recipe", item("Ingredients", ""), item("Method", ""), item("Next time", ""))),
    ),
  ),
]
