/*
 * Describes, as one table, what each moving picture and video of the help shows. A scene starts
 * from an outline written as text, runs its steps in order on one `Take`, and ends with a check of
 * the result. Most steps are made by the small functions from the steps module; the functions at
 * the end cover what those can't do, such as choosing a file or printing. Steps find their targets
 * by the words in the outline, so a changed word has to be changed in the outline, the steps and
 * the check alike.
 */
import sharp from "sharp"
import {
  all,
  bullet,
  button,
  click,
  clickArrow,
  css,
  drag,
  entry,
  lacks,
  openMenu,
  outlineIs,
  point,
  press,
  role,
  type Step,
  say,
  selectText,
  shows,
  text,
  type,
  until,
  wait,
} from "./steps"

import type { Take } from "./take"

/**
 * A scene needs a picture, a video or both, although the type doesn't demand it: the recorder
 * takes its name from whichever is there. Both are also the names that the command accepts. Scenes
 * of one video follow each other in the order of the table, so "zooming-in" has to stand before
 * "zooming-out". `hasStill` counts only on the first scene of a video, whose name the still gets.
 */
export interface Scene {
  /** Becomes the moving picture of this name. */
  picture?: string
  /** Scenes with the same video follow each other in it. */
  video?: string
  /** The video's first frame is kept as a picture too. */
  hasStill?: boolean
  /** What the account holds, as `readOutline` reads it. */
  outline: string
  /** The window's width, where menus or columns need more room. */
  width?: number
  /**
   * Each step is awaited before the next, and one that throws ends the scene. Checks are steps as
   * well, so `shows`, `lacks` and `outlineIs` can also stand between actions, where they make the
   * film wait for a result or fail early.
   */
  steps: Step[]
  /** Throws unless the scene did what it shows. */
  check: Step
}

/**
 * Widths are in CSS pixels, and the height follows as 9/16 of them: 832 gives 468, and 960 gives
 * 540. Videos are scaled to 960 pixels across, so text appears 1.5 times its size at the usual
 * width of 640, about 1.15 times at 832, and at its own size at 960.
 */
const WIDE = 832
const WIDEST = 960

/**
 * Braces hold the items inside an item, a slash parts neighbours, + marks a collapsed item, @ the
 * page that is zoomed in on, and | the caret. Several scenes adapt this text with `replace`, which
 * changes nothing when its words aren't found, so "+ Pack" and "Book flights" must stay as they
 * are. For printing, "+ Pack" becomes "Pack": Passport is then visible on paper, while Tram 28
 * stays hidden.
 */
const trip =
  "Trip to Lisbon{Book flights / + Pack{Passport / Charger / Sun hat} / + Things to see{The castle / Tram 28}}"
/**
 * Stands beside the trip at the top level, joined to it with a slash. In the sidebar scene the
 * talk is dragged from Work to the trip, and the check finds it before the word Work, where it
 * wasn't at the start.
 */
const life = "+ Work{Send the offer / Prepare the talk} / + Home{Call the plumber / Plant tomatoes}"
/**
 * Expanded, so that clicking a tag visibly hides the items without it, such as "Plant tomatoes".
 * The first tagging scene swaps the plumber's tag for the caret and types " #to" there. The offer
 * keeps its tag, so there is a used one to suggest, and Enter completes it to "#today".
 */
const tagged = "Work{Send the offer #today / Prepare the talk} / Home{Call the plumber #today / Plant tomatoes}"
/**
 * Its three lists become the columns of a board once they are wrapped in "Open the café". Dropping
 * "Take photos" 44 pixels below the middle of "Choose a name" puts it second in Doing, which is
 * the order that the check wants.
 */
const launch = "To do{Write the menu / Take photos} / Doing{Choose a name} / Done{Rent the room}"
/**
 * Each list has one match for "lemon", and the one in Shopping is collapsed, so finding "Two
 * lemons" proves that the search looks inside. "Pancakes" doesn't match and has to vanish. The
 * intro scene puts "+ " before Recipes and Garden too, where $& stands for the name just matched,
 * so that all three lists start collapsed.
 */
const notes = "Recipes{Lemon pasta / Pancakes} / Garden{Water the lemon tree} / + Shopping{Bread / Two lemons}"

/**
 * The first visible link of the path, which is the house, whatever page is open.
 */
const home = css("nav[aria-label=Path] a")
/**
 * Limited to the bar because the same name can stand in the page as well. The whole text has to
 * match, and the name goes into the selector between double quotes, so it can't contain one
 * itself.
 */
const inLeftBar = (name: string) => css(`[aria-label="Left bar"] :text-is("${name}")`)
/**
 * For "upl" this types "/upl" and rests until the page is still, so that the menu has followed the
 * letters before Enter picks from it.
 */
const slash = (letters: string) => all(type(`/${letters}`, 720), press("Enter"))

// biome-ignore format: a table
export const scenes: Scene[] = [
  { picture: "indenting", video: "indent", outline: "@ Trip to Lisbon{Pack / Passport| / Book flights}",
    steps: [say("Put an item inside the one above"), press("Tab"), press("Enter", "", 160), type("Charger"), press("Enter", "", 160), type("Find a hotel"),
      say("Take it out again"), press("Shift+Tab")],
    check: outlineIs("@ Trip to Lisbon{Pack{Passport / Charger} / Find a hotel / Book flights}") },

  { picture: "expand-n-collapse", video: "expand", outline: `@ ${trip}`,
    steps: [say("Click the arrow to see what is inside"), clickArrow("Pack"), say("Click it again to hide it"), clickArrow("Pack"),
      say("Or use the keys"), click(text("Things to see"), 200), press("Control+ArrowDown"), shows(text("Tram 28")), press("Control+ArrowUp")],
    check: outlineIs(`@ ${trip}`) },

  { picture: "zooming-in", video: "zoom", outline: `${trip} / ${life}`,
    steps: [say("Click a bullet to zoom in"), click(bullet("Trip to Lisbon")), say("Any item can be the page"), click(bullet("Pack"))],
    check: outlineIs(/@ \+ Pack/) },

  { picture: "zooming-out", video: "zoom", outline: `${trip.replace("+ Pack", "@ + Pack")} / ${life}`,
    steps: [say("Click a name at the top to zoom out"), click(css('nav :text-is("Trip to Lisbon")')), outlineIs(/^@ Trip/), say("The house shows everything"), click(home)],
    check: outlineIs(`${trip} / ${life}`) },

  { picture: "moving", video: "move", outline: "@ Saturday{Cook dinner / Go for a run / Eat breakfast / Go to the market}",
    steps: [say("Drag an item by its bullet"), drag(bullet("Cook dinner"), bullet("Go to the market"), 4, 20),
      say("Or use the keys"), click(text("Eat breakfast"), 200), press("Alt+Shift+ArrowUp", "⇧ ⌘ ↑")],
    check: outlineIs("@ Saturday{Eat breakfast / Go for a run / Go to the market / Cook dinner}") },

  { picture: "multi-select", video: "multi-select", outline: "@ Shopping{Fruit / Apples / Pears / Plums / Bread}", width: WIDE,
    steps: [say("Drag across items to select them"), drag(text("Apples"), text("Plums"), 20), say("Then change them all at once"), press("Tab"), press("Control+Enter")],
    check: outlineIs("@ Shopping{Fruit{* ✓ Apples / * ✓ Pears / * ✓ Plums} / Bread}") },

  { picture: "tagging-1", video: "tag", outline: tagged.replace("plumber #today", "plumber|"),
    steps: [say("Type # before a word to make a tag"), type(" #to", 880), say("Tags that you have used are offered"), press("Enter")],
    check: outlineIs(/plumber #today/) },

  { picture: "tagging-2", video: "tag", outline: tagged,
    steps: [say("Click a tag to see only its items"), click(css(".contentTag")), lacks(text("Plant tomatoes")), wait(600), say("Click it again to see all"), click(css(".contentTag"))],
    check: shows(text("Plant tomatoes")) },

  { picture: "completing", video: "complete", outline: "@ Today{Call the plumber| / Send the offer / Water the plants}",
    steps: [say("Cross out what is done"), press("Control+Enter"), click(text("Water the plants"), 200), press("Control+Enter"),
      say("The check mark hides completed items"), click(button("Show completed")), lacks(text("Call the plumber")), say("…and shows them again"), click(button("Show completed"))],
    check: outlineIs("@ Today{✓ Call the plumber / Send the offer / ✓ Water the plants}") },

  { picture: "notes", video: "notes", outline: "@ Trip to Lisbon{Book flights / Find a hotel| / Pack}",
    steps: [say("Add a note below an item"), press("Shift+Enter", "", 400), type("Near the river, with breakfast"), say("The same keys lead back"), press("Shift+Enter")],
    check: outlineIs(/Find a hotel \/\/ Near the river, with breakfast \/ Pack/) },

  { picture: "deleting", video: "delete", outline: "@ Shopping{Cake / Apples / Sweets / Bread}", width: WIDEST,
    steps: [say("Open the item's menu"), openMenu("Cake"), say("Choose Delete"), click(entry("Delete")), say("Or use the keys"), click(text("Sweets"), 200), press("Control+Shift+Backspace")],
    check: outlineIs("@ Shopping{Apples / Bread}") },

  { picture: "undo", video: "undo", outline: "@ Trip to Lisbon{Book flights / Pack|{Passport / Charger}}",
    steps: [say("Deleted by mistake?"), press("Control+Shift+Backspace"), lacks(text("Passport")), say("Undo brings it back"), press("Control+z"),
      say("Redo does it again"), press("Control+y", "⇧ ⌘ Z"), lacks(text("Passport")), say("Undo"), press("Control+z")],
    check: outlineIs("@ Trip to Lisbon{Book flights / Pack{Passport / Charger}}") },

  { picture: "duplicating", video: "duplicate", outline: "@ Checklists{Weekend away{Toothbrush / Charger / A good book}}", width: WIDE,
    steps: [say("Choose Duplicate in the item's menu"), openMenu("Weekend away"), click(entry("Duplicate")), say("The copy has all that was inside"), wait(600)],
    check: outlineIs(/Weekend away.*A good book.*Weekend away.*A good book/) },

  { picture: "colors", video: "colors", outline: "@ Today{Water the plants / Send the offer / Call the plumber}", width: WIDE,
    steps: [say("Select some text"), selectText("Send the offer"), say("Pick a color or a highlight"), click(button("More colors")),
      click(css('[role=group][aria-label^="Highlight"] [title=Yellow]')), click(text("Call the plumber"))],
    check: outlineIs(/<span class="[^"]*yellow[^>]*>Send the offer/) },

  { picture: "starring", video: "star", outline: `@ ${trip} / ${life}`, width: WIDE,
    steps: [say("Star a page that you often need"), click(button(/^Star/)), click(home), say("Starred pages stand in the sidebar"), click(button(/the left bar/)), click(inLeftBar("Trip to Lisbon"))],
    check: all(outlineIs(/^@ Trip/), shows(inLeftBar("Starred"))) },

  { picture: "sidebar", video: "sidebar", outline: `${trip} / ${life}`, width: WIDEST,
    steps: [say("Open the sidebar"), click(button(/the left bar/)), say("Click a name to go there"), click(inLeftBar("Work")),
      say("Drop an item on a name to move it"), drag(bullet("Prepare the talk"), inLeftBar("Trip to Lisbon")), click(inLeftBar("Trip to Lisbon"))],
    check: outlineIs(/^@ Trip to Lisbon.*Prepare the talk.*Work/) },

  { picture: "searching", video: "search", outline: notes, width: WIDE,
    steps: [say("Click the magnifying glass and type"), click(css("search, [role=search]"), 200), type("lemon"), shows(text("Two lemons")), lacks(text("Pancakes")),
      say("It also looks inside collapsed items"), wait(1200), say("Leave the search"), press("Escape")],
    check: shows(text("Pancakes")) },

  { picture: "files-n-images", video: "files", outline: "@ Trip to Lisbon{The view |}", width: WIDE,
    steps: [say("Type / and choose Upload file"), uploadPicture, say("Or drop a file on the page"), wait(600)],
    check: shows(css(".page img[src^='blob:'], .page img[src*='file']")) },

  { picture: "sharing", video: "sharing", outline: trip, width: WIDE,
    steps: [withMailServer, say("Choose Share in the item's menu"), openMenu("Trip to Lisbon"), click(entry("Share")), say("Invite people"), type("sam@example.org"), click(button("Invite")),
      shows(button("Remove sam@example.org")), say("Or make a secret link"), click(role("switch", "Share via secret link"))],
    check: shows(role("textbox", "Secret link")) },

  { picture: "boards", video: "boards", outline: `@ Open the café{${launch}}`, width: WIDEST,
    steps: [say("Any list can be a board"), click(button("Change layout"), 480), click(text("Board")), say("Drag cards between the columns"), drag(bullet("Take photos"), text("Choose a name"), -50, 44)],
    check: all(shows(css(".boardCard")), outlineIs(/Doing\{Choose a name \/ Take photos\}/)) },

  { picture: "jump-to-menu", outline: `${trip} / ${life}`, width: WIDE,
    steps: [say("Jump to any item"), press("Control+k", undefined, 400), type("things"), shows(css('[role=dialog] :text("to see")')), wait(600), press("Enter")],
    check: outlineIs(/@ \+ Things to see/) },

  { picture: "dates", video: "dates", outline: "@ To do{Send the offer| / Call the plumber / Learn to bake bread}", width: WIDE,
    steps: [say("Type a day in your own words"), type(" tomorrow", 880), say("Make it a date"), press("Tab"), click(text("Call the plumber"), 40), toLineEnd, type(" next friday", 720), press("Tab"),
      say("Search finds items by their dates"), click(css("search, [role=search]"), 200), type("tomorrow"), lacks(text("Learn to bake bread")), wait(600)],
    check: outlineIs(/offer <time.*plumber <time/) },

  { picture: "backlinks", video: "internal-links", outline: "Saturday{Cook|} / + Recipes{Lemon pasta{Spaghetti / One lemon} / Pancakes}", width: WIDE,
    steps: [say("Type [[ and pick an item"), type(" [[pasta"), shows(css('[role=option]:has-text("Lemon"), [role=menuitem]:has-text("Lemon")')), wait(600), press("Enter"),
      say("Click the link to go there"), click(css(".content a")), say("The item lists what links to it"), clickArrow("1 Backlink")],
    check: all(outlineIs(/@ Lemon pasta/), shows(text(/^Cook/))) },

  { picture: "mirrors", video: "mirrors", outline: "Today{|} / Work{Send the offer / Prepare the talk}", width: WIDE,
    steps: [say("Type (( and pick an item"), type("((offer"), shows(css('[role=option]:has-text("Send the"), [role=menuitem]:has-text("Send the")')), wait(600), press("Enter"),
      say("Change it in one place…"), click(text("Send the offer"), 40), toLineEnd, type(" to the bakery", 40), shows(page => page.getByText("Send the offer to the bakery").nth(1)), say("…and it changes in both")],
    check: outlineIs(/Today\{Send the offer to the bakery.*Work\{Send the offer to the bakery/) },

  { picture: "exporting", video: "export", outline: trip, width: WIDE,
    steps: [say("Choose Export in the item's menu"), openMenu("Trip to Lisbon"), click(entry("Export")), say(""), click(role("radio", "OPML")), click(role("radio", "Plain text")), point(text("click to download"))],
    check: shows(css('[role=dialog] :text("- Passport")')) },

  { picture: "printing", video: "print", outline: `@ ${trip.replace("+ Pack", "Pack")}`, width: WIDE,
    steps: [say("Choose Print in the menu"), click(button(/^More$/), 480), printPage, say("On paper: the page, as far as it is expanded"), wait(1000)],
    check: all(shows(text("Passport")), lacks(text("Tram 28")), lacks(button(/^More$/))) },

  { picture: "settings", video: "settings", outline: `@ ${trip}`, width: WIDEST,
    steps: [say("Choose Settings in the menu"), click(button(/^More$/), 480), click(entry("Settings"), 40), shows(button(/^Theme/)), say("Pick a theme, a font and more"),
      click(button(/^Theme/), 480), click(text("Dark")), shows(button("Theme: Dark")), say(""), press("Escape")],
    check: lacks(role("dialog")) },

  { picture: "intro-focus", outline: `${trip.replace("Book flights", "Book flights|")} / + Work{Send the offer}`,
    steps: [wait(400), press("Enter", "", 160), type("Find a hotel"), clickArrow("Trip to Lisbon"), click(bullet("Trip to Lisbon")), click(bullet("Pack"))],
    check: outlineIs(/Find a hotel \/ @ \+ Pack/) },

  { picture: "intro-organise", outline: `@ Open the café{${launch.replace("Take photos", "Take photos|")}}`, width: WIDEST,
    steps: [wait(400), type(" #soon "), click(button("Change layout"), 480), click(text("Board")), drag(bullet("Write the menu"), bullet("Choose a name"), 0, 56)],
    check: all(shows(css(".boardCard .contentTag")), outlineIs(/Doing\{Choose a name \/ Write the menu\}/)) },

  { picture: "intro-find", outline: notes.replace(/Recipes|Garden/g, "+ $&"), width: WIDE,
    steps: [wait(600), click(css("search, [role=search]"), 200), type("lemon"), shows(text("Two lemons")), wait(1200)],
    check: all(shows(text("Lemon pasta")), lacks(text("Pancakes"))) },

  // The guide that plays it asks after 5 s what the arrow and the bullet do, and writes into the outline at 7 and 18 s.
  { video: "demo", hasStill: true, outline: `+ ${trip} / ${life}`,
    steps: [wait(200), caption("The arrow expands"), clickArrow("Trip to Lisbon", 1000), caption("The bullet zooms in"), click(bullet("Trip to Lisbon"), 400), until(5200),
      say("Click anywhere and type"), click(text("Book flights"), 40), toLineEnd, press("Enter", "", 160), type("Find a hotel"), press("Enter", "", 160), type("Near the river"),
      say("Put one item inside another"), press("Tab"), say("The house shows everything"), click(home), say("Now it's your turn"), until(21_000)],
    check: outlineIs(/^Trip to Lisbon\{Book flights \/ Find a hotel\{Near the river\}/) },
]

/** A caption that the film doesn't wait for. */
function caption(words: string): Step {
  // Unlike `say`, it adds no frames: the words appear with the next frame that is filmed. For "The
  // arrow expands", 17 characters, `say` would add 720 ms. In the demo that time counts, since
  // `until` throws if the film is already longer than the given moment.
  return async take => take.show({ caption: words })
}

/** Stands for a click that lands behind the text. */
function toLineEnd(take: Take) {
  // A click on text lands at most 60 pixels from its left edge, so the caret can end up inside the
  // words. Without this key, " next friday" would be typed into the middle of "Call the plumber".
  // It is a step itself, so the table names it without calling it.
  return take.page.keyboard.press("End")
}

/** Else an invitation would name the folder on this machine where its mail lies. */
function withMailServer(take: Take) {
  // Comes first in its scene, so that the value is set before the dialog for sharing opens.
  // `Object.assign` returns its target, and `void` keeps the page from having to send its whole
  // global object back.
  return take.page.evaluate(() => void Object.assign(globalThis, { MAIL_OUTBOX: "" }))
}

/**
 * Goes through the page's own file chooser, as a user would, and ends only when the picture stands
 * in the page. The scene's later steps and its check rely on that.
 */
async function uploadPicture(take: Take) {
  // Drawn here, so that the scene needs no image file beside it.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="420" height="180">
    <path d="M0 0h420v180H0z" fill="#fde3c4"/><circle cx="300" cy="100" r="44" fill="#f6a55c"/>
    <path d="M0 120h420v60H0z" fill="#5aa9cf"/><path d="M0 50q90 0 190 130H0z" fill="#4d7c66"/>
    <path d="M240 140v-44l28 44zM228 144h48l-10 10h-30z" fill="#fff"/></svg>`
  // The file is offered as image/png, so the drawing has to be turned into real PNG data first.
  const buffer = await sharp(Buffer.from(drawing)).png().toBuffer()
  // Listening starts before the keys are typed; a chooser that opened earlier would be missed. A
  // timeout of 0 means no limit, since filming the keys on a slow machine could outlast the usual
  // 15 seconds.
  const [chooser] = await Promise.all([take.page.waitForEvent("filechooser", { timeout: 0 }), slash("upl")(take)])
  // The data comes straight from memory, under a made-up file name.
  await chooser.setFiles({ name: "view.png", mimeType: "image/png", buffer })
  await css(".page img")(take.page).waitFor()
  await take.outline.served()
}

/** A browser without a window has no print preview, so the page itself is shown as it goes on paper. */
async function printPage(take: Take) {
  // Replaces the page's print function with one that only fulfils this promise. It isn't awaited
  // here: the click that leads to printing comes after it, so waiting now would never end.
  const printed = take.page.evaluate(() => new Promise<void>(resolve => (window.print = resolve)))
  // Waits for the page's call to print as well as for the click, so the switch to paper comes only
  // after the page has asked for it.
  await Promise.all([printed, click(entry("Print"), 40)(take)])
  // The print styles stay on for the rest of the scene, which is why the check can expect the More
  // button to be gone. The next scene gets a new browser context and starts on the screen again.
  await take.page.emulateMedia({ media: "print" })
  // The paper's margin.
  await take.page.addStyleTag({ content: "html { padding: 40px }" })
}
