/*
 * Builds the filled-in outlines that the help offers, as ready guides in one constant array. Each
 * entry's tree is put together from the inside out by the helpers of published-guide; `example`
 * then hangs a note on its top item and wraps the result into a guide whose single step injects
 * the tree and zooms into it. All of this runs once, when the module loads, so requests share the
 * same objects and nobody may change them in place. The guide routes append the array to the
 * templates under "pl", list the entries without their steps, and hand out the steps of one when
 * asked for its slug.
 */
import type { GuideNode } from "../../doc/model/guide"
import { as, guideThatAdds, item, noted, type PublishedGuide, section, todos } from "./published-guide"

/**
 * No title is passed, because `guideThatAdds` takes it from the name of `top`: renaming that item
 * renames the guide in the list as well. Callers give the bare slug, and the prefix is added here,
 * so "board" is served as "help-board". The full slug must differ from that of every other guide,
 * since the route answers with the first match and a second one could not be reached. Everything
 * an example shows has to hang below the one item `top`, as a single node is injected.
 */
function example(slug: string, description: string, hint: string, top: GuideNode): PublishedGuide {
  // The hint must be a whole sentence, since another follows it after a space. `noted` sets the
  // note on a copy of the top item and replaces one that is already there, so an entry that puts a
  // note on its own top item would lose it; notes further down stay. Other properties survive the
  // copy: the top item of "board" keeps its layout beside the note.
  const note = `${hint} When you have seen enough, change it into your own or delete it.`
  // The open page may be a list that others read, too.
  return guideThatAdds(noted(note, top), `help-${slug}`, description, "ROOT")
}

/**
 * Sets the flag on a shallow copy, so it can be applied before or after `as` and `noted`, which
 * spread the node too. It takes a finished node, not a bare string as those do. Only this one item
 * is folded: in "project", expanding "Make" shows "Texts" and "Photos" with their to-dos already
 * open.
 */
const collapsed = (node: GuideNode): GuideNode => ({ ...node, collapsed: true })

/** What the help offers. Unlike templates they are filled in, each to show one way of working. */
export const examples: PublishedGuide[] = [
  example(
    "to-do-list",
    "Tasks from all parts of life in one list. Tags pick out what is for today, and what waits for somebody else.",
    "Click #today to see only what is due, and click it again to see all.",
    item(
      "A to-do list",
      section(
        "Work",
        ...todos(
          "Send the offer to the bakery #today",
          item("Prepare Thursday's talk", ...todos("Outline the three main points #today", "Make the slides")),
          noted("Asked Noor on Monday.", "Get last quarter's figures #waiting"),
        ),
      ),
      section("Home", ...todos("Call the plumber #today", "Return the library books", "Parcel from Grandma #waiting")),
      collapsed(section("Someday", "Learn to bake bread", "Walk the coast path", "Sort the photos")),
    ),
  ),
  example(
    "project",
    "One project from its goal down to the smallest step, with the decisions beside the work. Zoom in to work on one part.",
    "Click the bullet of a phase to see only that phase.",
    item(
      "A project plan",
      section("Goal", "The café's new website is online by June, and guests can book a table there."),
      section(
        "Phases",
        item("Plan", ...todos("Ask five regulars what they look for", "List the pages that we need")),
        collapsed(
          item(
            "Make",
            item("Texts", ...todos("Menu, with allergens", "Our story", "How to find us")),
            item("Photos", ...todos("The terrace in the morning", "Six dishes", "The team")),
          ),
        ),
        collapsed(item("Launch", ...todos("Try a booking on a phone", "Put the address on the receipts"))),
      ),
      section("Decisions", noted("Two tables stay free for people who walk in.", "Bookings only for the evening")),
    ),
  ),
  example(
    "board",
    "Articles on their way from idea to print. A board is an ordinary list, shown as columns and cards.",
    "Drag a card by its bullet to the next column, or click the bullet to open the card.",
    as(
      "board",
      item(
        "A board",
        item("Ideas", "A night at the bakery", "Who repairs the town clock?", "Ten walks from the station"),
        item(
          "Writing",
          item("The new library", ...todos("Interview the architect", "Check the opening hours", "Choose a photo")),
        ),
        item("Published", noted("Brought eleven letters from readers.", "Where the swifts nest")),
      ),
    ),
  ),
  example(
    "study-notes",
    "Notes written as questions, with the answers collapsed inside. Reading them again becomes a test.",
    "Answer a question in your head, then expand it.",
    item(
      "Study notes",
      section(
        "The sky",
        collapsed(item("Why is it blue?", "Air scatters short waves of light far more than long ones.")),
        collapsed(item("Why are there seasons? #again", "The Earth's axis is tilted by about 23 degrees.")),
      ),
      section(
        "The sea",
        collapsed(
          item("What makes the tides?", "The pull of the Moon, and a little less than half as much, the Sun's."),
        ),
        collapsed(item("Why does ice float? #again", "Water expands as it freezes, so ice is less dense.")),
      ),
      section("How to go on", "Tag what you got wrong with #again, and click the tag next time."),
    ),
  ),
  example(
    "essay",
    "A text that grows out of its outline. Headings and paragraphs are items too, so whole sections move at once.",
    "Drag a heading by its bullet, and its paragraphs come along.",
    item(
      "A piece of writing",
      section(
        "Why I walk to work",
        as("p", "It takes forty minutes, and the bus takes fifteen. For a year I thought that settled the matter."),
      ),
      section(
        "What changed",
        as("p", "Then the bridge closed for a summer. By August I knew the baker's name, and I arrived with a plan."),
        ...todos("Find out when the bridge opened again"),
      ),
      collapsed(section("Left out, for now", "The winter it rained for six weeks", "What shoes cost")),
    ),
  ),
  example(
    "recipes",
    "A small collection that stays tidy as it grows: each recipe is one line until you open it, and search finds any ingredient.",
    "Search for “lemon”, or click #quick.",
    item(
      "A recipe book",
      ...[
        [
          "Lemon pasta #quick",
          "200 g spaghetti, 1 lemon, 30 g butter, 40 g parmesan",
          "Boil the pasta. Toss it with butter, zest, juice, cheese and a ladle of its water.",
        ],
        [
          "Lentil soup #vegan",
          "200 g red lentils, 1 onion, 2 carrots, 1 l stock, half a lemon",
          "Soften the vegetables in oil. Simmer with lentils and stock for 20 minutes, then add the juice.",
        ],
        [
          "Pancakes #quick",
          "125 g flour, 2 eggs, 300 ml milk, butter",
          "Whisk flour, eggs and milk. Fry thinly in butter, a minute on each side.",
        ],
      ].map(([name, ingredients, method]) =>
        collapsed(item(name!, item("Ingredients", ...ingredients!.split(", ")), item("Method", method!))),
      ),
    ),
  ),
]
