/*
 * Makes random but repeatable stories of a writer at work and plays them against a real page, to
 * find words that get lost, doubled or put into the wrong item. A story is a line of steps;
 * playing it sets up two accounts that share a list, then runs the steps in order, with those of
 * others going on in the background. Commands answer with the place where the next sentence should
 * land, and writing compares that with where the caret really was. After each sentence, and at the
 * end also on the service, the texts are searched for the words written so far. Items that are
 * deleted or no longer shared are noted in `gone`, which takes their words out of the search.
 */
import type { ItemRecord } from "../../doc/model/item-record"
import { generateGuid } from "../../org/util/guid"
import { SeededRandom } from "../random"
import { OutlineClient, type OutlinePage, openOutline } from "./outline-page"
import { readOutline } from "./outline-text"
import { installWriterTools, type Place, type WriterTools } from "./writer-tools"

/**
 * Makes a story of somebody who writes whole sentences between commands, clicks and changes of place, while another
 * device and another user change the outline: "click:12@300 write:5@90 ~edit:3@700".
 *
 * Each step begins that many milliseconds after the one before, and its number chooses among what there is. "~" marks
 * what others do, for which the writer doesn't wait. A story from which steps were taken out is still one.
 */
export function makeStory(seed: number, length: number): string {
  // The same seed and length give the same story as long as the tables of commands stay as they
  // are: a new entry changes what is picked. A story already written down still plays, because it
  // names its steps.
  const random = new SeededRandom(seed)
  const steps: string[] = []
  const add = (name: string, wait: number) => steps.push(`${name}:${random.below(1000)}@${wait}`)
  // Mostly while the page still moves or waits for something.
  const pause = () => 80 + random.below(random.chance(0.6) ? 400 : 1420)
  // A round gives a command and a sentence, and at times something that others do before them, so
  // a length of 3 makes 6 to 9 steps.
  for (let step = 0; step < length; step++) {
    if (random.chance(0.5)) add(`~${random.pick(Object.keys(others))}`, random.below(2500))
    add(random.pick(Object.keys(commands)), pause())
    add("write", pause())
  }
  return steps.join(" ")
}

/** Plays a story in a new account. Answers with the first words that aren't where they were begun, and the steps. */
export async function playStory(story: string): Promise<string | undefined> {
  const writer = await Writer.begin()
  const taken: string[] = []
  try {
    for (const step of story.split(" ")) {
      // Noted before the step is taken, so that the answer includes the step that showed the fault
      // and can be played again as it is.
      taken.push(step)
      const fault = await writer.take(step)
      if (fault) return `${fault}\nSteps: ${taken.join(" ")}`
    }
    const fault = await writer.finish()
    return fault && `At the end: ${fault}\nSteps: ${story}`
  } finally {
    await writer.end()
  }
}

/** Where somebody who doesn't look expects the next letter. */
type Expected = Place | "a new row" | undefined

type Rows = ReturnType<WriterTools["rows"]>
type Point = { x: number; y: number }

/**
 * `place` is where the caret was after the first letter, not where the words are by now.
 */
interface Sentence {
  words: string[]
  place: Place
}

/**
 * Items that begin with "news" are left to others. `jump` searches for some of the other names,
 * and "days" is made the place of the daily notes in `begin`.
 */
const OUTLINE =
  "plan{alpha{one / two} / news 1 / beta / gamma} / news 2 / ideas{red / green{leaf / news 3} / blue} / " +
  "+ closed{inner{core} / news 4} / letters / + days{old} / ✓ done / news 5 / mine{here / news 6 / there} / last|"
/**
 * Belongs to the second account. Its one top item is what gets shared.
 */
const LIST = "list{topic{detail} / news 7 / other / news 8}"

/**
 * One person at the keyboard, with all that the checks must remember. `begin` makes it, `take` is
 * called for one step after the other, and `end` must follow even after a failure.
 */
class Writer {
  private readonly words = makeWords()
  /**
   * From the oldest to the newest; `findFault` relies on this order.
   */
  private sentences: Sentence[] = []
  private expected: Expected
  /**
   * The ids from before the last command that was to make a row. A new row is recognised by not
   * being among them.
   */
  private existing = new Set<string>()
  private readonly errors: string[] = []
  private readonly running = new Set<Promise<unknown>>()
  private isOver = false
  /** Items that were deleted, or whose list was closed: what was written there has gone with them. */
  readonly gone = new Set<string>()

  /**
   * Private because the accounts and ids must be fetched first, which a constructor can't wait
   * for.
   */
  private constructor(
    readonly outline: OutlinePage,
    readonly owner: OutlineClient,
    /** What only others write in. */
    readonly news: { own: string[]; listed: string[] },
    readonly listId: string,
  ) {}

  static async begin(): Promise<Writer> {
    const outline = await openOutline(OUTLINE, { prepare: installWriterTools })
    // A context of its own has its own cookies, so the owner's login doesn't replace the writer's.
    const context = await outline.context.browser()!.newContext()
    const owner = new OutlineClient(context, outline.client.address)
    await owner.signUp(`owner-${generateGuid()}@example.org`)
    await owner.pushOutline(readOutline(LIST))
    const [own, listed] = [await recordsOf(outline.client), await recordsOf(owner)]
    const newsOf = (records: ItemRecord[]) => records.filter(({ nm }) => nm?.startsWith("news")).map(({ id }) => id)
    const writer = new Writer(outline, owner, { own: newsOf(own), listed: newsOf(listed) }, listed[0]!.id)
    // Errors are gathered here and reported by the next `findFault` that finds all words in order.
    outline.page.on("pageerror", error => writer.errors.push(`${error.stack}`))
    const value = { id: own.find(({ nm }) => nm === "days")!.id }
    await outline.client.push([
      ["edit", { projectid: "None", metadataPatches: [{ op: "add", path: ["dailyNotes"], value }] }],
    ])
    // The list counts as closed until it is shared: `share` does nothing unless it can take the id
    // out of `gone`.
    writer.gone.add(writer.listId)
    await others.share!(writer, 0)
    await outline.page.locator(".project.addedShared").waitFor()
    return writer
  }

  async end(): Promise<void> {
    // Set before waiting, so that actions whose time hasn't come end without touching the pages.
    // Failures are swallowed here, as the contexts must be closed in any case.
    this.isOver = true
    await Promise.allSettled(this.running)
    await this.owner.context.close()
    await this.outline.close()
  }

  /** Does one step of a story, and answers with what it has done to the words. */
  async take(step: string): Promise<string | undefined> {
    // "~edit:3@700" gives "~edit", "3" and "700"; anything else leaves the name undefined.
    const [, name, number, wait] = /^(~?\w+):(\d+)@(\d+)$/.exec(step) ?? []
    if (!name) throw new Error(`No step of a story: ${step}`)
    if (name.startsWith("~")) {
      // The time runs from here while the next step is already being taken, so "~edit:3@700" may
      // fall into the middle of a sentence.
      const action = this.later(Number(wait), () => others[name.slice(1)]!(this, Number(number)))
      this.running.add(action)
      return undefined
    }
    await this.page.waitForTimeout(Number(wait))
    if (name === "write") return this.write(Number(number))
    this.expected = undefined
    // Commands that can't tell where the caret should be answer with undefined, and then the next
    // sentence may land in any text.
    this.expected = await commands[name]!(this, Number(number))
    return undefined
  }

  private async later(wait: number, action: () => Promise<unknown>) {
    await new Promise(resolve => setTimeout(resolve, wait))
    // Asked after the wait, because the story may have ended in the meantime.
    if (!this.isOver) await action()
  }

  get page() {
    return this.outline.page
  }

  /** Presses keys as `press` does, but at a person's speed. */
  async press(keys: string): Promise<void> {
    // "End ' #kind '" presses End and then types " #kind " with its spaces. A key leaves the group
    // undefined, which is how the two are told apart.
    for (const [key, text] of keys.matchAll(/'([^']*)'|\S+/g)) {
      if (text === undefined) await this.page.keyboard.press(key)
      else await this.page.keyboard.type(text, { delay: 80 })
      await this.page.waitForTimeout(80)
    }
  }

  /** Types what opens a menu, and takes its first entry. */
  async choose(typed: string): Promise<void> {
    await this.press(`'${typed}'`)
    const entry = this.page.locator(".suggestMenu .menuItem").first()
    // In some texts there is no menu.
    await entry.waitFor({ timeout: 3000 }).catch(() => {})
    // Takes back what was typed, one Backspace for each character, so that it doesn't stay in the
    // text.
    if (!(await entry.isVisible())) return this.press("Backspace ".repeat(typed.length))
    await this.press("Enter")
    await entry.waitFor({ state: "detached" })
    await this.page.waitForTimeout(200)
  }

  /** Asks the page, which may just be loading anew. */
  async ask<Name extends Exclude<keyof WriterTools, "pressed">>(name: Name): Promise<ReturnType<WriterTools[Name]>> {
    // A reload between the two calls destroys the context, and then both are tried again. Other
    // errors are passed on, or a real failure would loop forever.
    for (;;) {
      try {
        await this.page.waitForFunction(() => "ioc" in globalThis && document.querySelector(".page .project"))
        return await this.page.evaluate(name => (globalThis as any).writerTools[name](), name)
      } catch (error) {
        if (!/context was destroyed|navigat/i.test(`${error}`)) throw error
      }
    }
  }

  /** Clicks where the element is at this moment, without waiting for it or its animations. */
  async clickShown(selector: string): Promise<void> {
    const box = await this.page
      .locator(selector)
      .first()
      .boundingBox({ timeout: 100 })
      .catch(() => null)
    if (box) await this.page.mouse.click(box.x + box.width / 2, box.y + box.height / 2)
  }

  /** Clicks behind the text of a row, once there is one. Answers with the item that was hit. */
  async clickRow(choose: (rows: Rows) => Point | undefined): Promise<Place | undefined> {
    // Looks up to 21 times with a tenth of a second in between. The rows are read anew each time,
    // since they may still be moving.
    for (let look = 0; look <= 20; look++) {
      const row = choose(await this.ask("rows"))
      if (row) {
        await this.page.mouse.click(row.x, row.y)
        // Set by the page when the mouse goes down, so it names what was really hit and not what
        // was aimed at.
        const pressed: Place | undefined = await this.page.evaluate(() => (globalThis as any).writerTools.pressed)
        // The row may have gone from there in the meantime, as when a search begins. Whoever sees that clicks again.
        if (pressed) return pressed
      }
      await this.page.waitForTimeout(100)
    }
    // Nothing matches the search.
    await this.page.keyboard.press("Escape")
    return undefined
  }

  private async write(number: number): Promise<string | undefined> {
    // A number of 7 gives 2 + 3 = 5 words, typed with 67 milliseconds between the letters.
    const count = 2 + (number % 4)
    const words = Array.from({ length: count }, () => this.words.next().value)
    const text = `${words.join(" ")} `
    const delay = 60 + (number % 61)
    const before = await this.ask("focus")
    // By keys one also comes to a button, or to a text that may only be read. He sees that before he writes.
    if (before.isElsewhere) this.expected = await this.clickRow(any(number))
    // One letter goes ahead, and the caret is asked for right after it. Where that letter went is
    // the place that all the words of the sentence must keep to.
    await this.page.keyboard.type(text[0]!, { delay })
    const place = await this.ask("caret")
    await this.page.waitForTimeout(delay)
    await this.page.keyboard.type(text.slice(1), { delay })
    if (!place) {
      const after = (await this.ask("focus")).description
      return `"${text}" was typed while no text had the caret, but ${before.description}, and then ${after}`
    }
    const { expected } = this
    // An expectation holds for one sentence; after that the caret is wherever the writing left it.
    this.expected = undefined
    // Added before the search, so that the new sentence is checked as the newest.
    this.sentences.push({ words, place })
    const texts = await this.ask("texts")
    const fault = this.findFault(texts)
    if (fault) return fault
    if (expected === "a new row" && this.existing.has(place.path[0]!))
      return `"${text}" was meant for a new row, but is in "${place.name}"`
    // The ids of the texts are compared and not the whole paths, as the item may have been moved
    // under another parent since.
    if (typeof expected === "object" && expected.path[0] !== place.path[0])
      return `"${text}" was meant for "${expected.name}", but is in "${place.name}"`
    return undefined
  }

  /** Takes the newest words out first: those written into the middle of others have cut them in two. */
  private findFault(texts: Record<string, string>): string | undefined {
    // The path holds all items around the text too, so deleting a parent also drops what was
    // written in its children.
    this.sentences = this.sentences.filter(({ place }) => !place.path.some(id => this.gone.has(id)))
    const left = { ...texts }
    for (const { words, place } of this.sentences.toReversed()) {
      const id = place.path[0]!
      const text = left[id]
      const isNewest = words === this.sentences.at(-1)!.words
      // Later sentences may stand in the middle of older ones, so just the newest has to be in one
      // piece.
      const isWhole = !isNewest || text?.replace(/\s+/g, " ").includes(words.join(" "))
      const others = Object.keys(texts).filter(
        other => other !== id && words.some(word => texts[other]!.includes(word)),
      )
      // Splitting gives two parts when the word is there exactly once; one part means that it is
      // missing, three that it is doubled.
      if (text && isWhole && !others.length && words.every(word => text.split(word).length === 2)) {
        // If "dolu " was typed into "kira", the text is "kidolu ra". Taking out "dolu" with its
        // space leaves "kira", which the older sentence then finds whole.
        left[id] = words.reduce((rest, word) => rest.replace(new RegExp(`${word}\\s?`), ""), text)
        continue
      }
      const found = others.map(other => JSON.stringify(texts[other])).join(", ") || "nowhere else"
      return `"${words.join(" ")}" was begun in "${place.name}", which is ${JSON.stringify(texts[id])}; the rest: ${found}`
    }
    // Emptied as they are reported, so that an error comes up once.
    return this.errors.length ? this.errors.splice(0).join("\n") : undefined
  }

  async check(): Promise<string | undefined> {
    return this.findFault(await this.ask("texts"))
  }

  /** Notes which items there are, for a command that makes one. */
  async noteRows(): Promise<"a new row"> {
    this.existing = new Set(Object.keys(await this.ask("texts")))
    return "a new row"
  }

  /** Forgets the sentences that the writer has taken back himself. */
  async forgetUndone(): Promise<void> {
    const texts = await this.ask("texts")
    // A sentence that has lost even one of its words is dropped as a whole, because the rest can
    // no longer be checked as it was typed.
    this.sentences = this.sentences.filter(({ words, place }) =>
      words.every(word => texts[place.path[0]!]?.includes(word)),
    )
  }

  /** Whether the writer is or was in the item, so that others had better leave it alone. */
  async isInUse(id: string): Promise<boolean> {
    // Paths include the items around a text, so a parent of what was written counts as in use as
    // well.
    const places = [...this.sentences.map(({ place }) => place), await this.ask("caret")]
    return places.some(place => place?.path.includes(id))
  }

  /** Lets all timers end and looks again, also at what the service has. */
  async finish(): Promise<string | undefined> {
    // Unlike in `end`, a failed action of the others is thrown here and ends the story.
    await Promise.all(this.running)
    await this.page.waitForTimeout(4000)
    const fault = await this.check()
    if (fault) return fault
    await this.outline.served()
    // The shared list is stored with its owner, so what was written there is looked for among the
    // owner's records.
    const stored = [...(await recordsOf(this.outline.client)), ...(await recordsOf(this.owner))]
    // Builds the same form as `texts` in the page, name and note with a line break between them,
    // so that one search serves both.
    const storedFault = this.findFault(
      Object.fromEntries(stored.map(({ id, nm = "", no = "" }) => [id, `${nm}\n${no}`])),
    )
    return storedFault && `on the service, ${storedFault}`
  }
}

async function recordsOf(client: OutlineClient): Promise<ItemRecord[]> {
  const { projectTreeData } = await client.data()
  // An item comes before its children; `begin` relies on this when it takes the first record of
  // the owner for the list itself.
  const withChildren = (item: ItemRecord): ItemRecord[] => [item, ...(item.ch ?? []).flatMap(withChildren)]
  return projectTreeData.mainProjectTreeInfo.rootProjectChildren.flatMap(withChildren)
}

/** No word is part of another, nor of two that run into each other: only their first letters are these. */
function* makeWords(): Generator<string, never> {
  // The fixed seed gives the same words in the same order whenever a story is played.
  const random = new SeededRandom(1)
  const used: string[] = []
  const pick = (letters: string) => letters[random.below(letters.length)]!
  for (;;) {
    let word = pick("bdgkpt") + pick("aeiou")
    for (let more = 1 + random.below(3); more > 0; more--) word += pick("lmnrsvz") + pick("aeiou")
    // The letters that begin a word occur nowhere later in one, so a word can be found in another
    // only at its start. With "bala" used, "balami" is skipped.
    if (used.some(other => other.startsWith(word) || word.startsWith(other))) continue
    used.push(word)
    yield word
  }
}

/**
 * With 5 rows, 12 chooses the one at index 2. Without rows the divisor is 1, which gives undefined
 * instead of NaN as an index.
 */
const any = (number: number) => (rows: Rows) => rows[number % (rows.length || 1)]

/** A command after which the caret should still be in the same text. */
const staying = (keys: (number: number) => string) => async (writer: Writer, number: number) => {
  // Asked before the keys are pressed, since the answer must be the place that they should not
  // leave.
  const place = await writer.ask("caret")
  await writer.press(keys(number))
  return place
}
const going = (keys: string) => async (writer: Writer) => {
  await writer.press(keys)
  return undefined
}

/** What the writer does between two sentences. */
const commands: Record<string, (writer: Writer, number: number) => Promise<Expected>> = {
  click: (writer, number) => writer.clickRow(any(number)),

  async enter(writer) {
    const place = await writer.ask("caret")
    if (!place || place.isNote) return undefined
    await writer.press("End")
    // End stops at the end of the visible line, which in a wrapped text isn't the end of the
    // whole. A new row is expected only behind all of a text that isn't empty, and the ids are
    // noted before Enter adds one.
    const isNew = (await writer.ask("caret"))?.isAtEnd && place.name && (await writer.noteRows())
    await writer.press("Enter")
    return isNew || undefined
  },
  indent: staying(() => "Tab"),
  outdent: staying(() => "Shift+Tab"),
  carry: staying(number => `Alt+Shift+Arrow${number % 2 ? "Up" : "Down"}`),
  fold: staying(number => `Control+Arrow${number % 2 ? "Up" : "Down"}`),
  note: staying(() => "Shift+Enter"),
  up: going("ArrowUp End"),
  down: going("ArrowDown End"),

  zoomIn: going("Alt+ArrowRight"),
  zoomOut: going("Alt+ArrowLeft"),
  async zoomByMouse(writer, number) {
    // Rows whose bullet has no width are left out, as there is nothing to click.
    const bullet = any(number)((await writer.ask("rows")).filter(row => row.bullet))?.bullet
    if (bullet) await writer.page.mouse.click(bullet.x, bullet.y)
    return undefined
  },
  async home(writer, number) {
    await writer.clickShown("header a[href='/']")
    await writer.page.waitForTimeout(80 + (number % 400))
    return writer.clickRow(any(number))
  },

  async jump(writer, number) {
    await writer.press(`Control+k '${["days", "mine", "list", "ideas"][number % 4]}'`)
    await writer.page.waitForTimeout(300)
    await writer.press("Enter")
    return undefined
  },
  async goBack(writer, number) {
    await writer.clickShown(`[aria-label=${number % 3 ? "Back" : "Forward"}]`)
    await writer.page.waitForTimeout(number % 400)
    return writer.clickRow(any(number))
  },

  complete: going("Control+Enter"),
  async completeAndReturn(writer, number) {
    const place = await writer.ask("caret")
    await writer.press("Control+Enter")
    await writer.page.waitForTimeout(number % 900)
    // Chosen again at each look: if the completed row is no longer in sight, some other row is
    // taken.
    return writer.clickRow(rows => rows.find(({ id }) => id === place?.path[0]) ?? any(number)(rows))
  },
  toggleCompleted: going("Control+o"),

  async undo(writer, number) {
    // Counts down to 0, so a number of 5 presses the keys three times.
    for (let step = number % 3; step >= 0; step--) await writer.press("Control+z")
    // Words that were undone are missing on purpose, and the next check would report them.
    await writer.forgetUndone()
    return undefined
  },
  async undoAndRedo(writer, number) {
    const steps = 1 + (number % 3)
    // As many steps are redone as were undone, so no sentence is forgotten here: all words have to
    // come back.
    await writer.press("Control+z ".repeat(steps))
    await writer.page.waitForTimeout(number)
    await writer.press("Control+y ".repeat(steps))
    return undefined
  },

  async search(writer, number) {
    await writer.page.click("#srch-input")
    await writer.press(`Control+a '${["a", "e", "news", "is:unread", "li"][number % 5]}'`)
    await writer.page.waitForTimeout(number)
    return writer.clickRow(any(number))
  },
  async endSearch(writer, number) {
    await writer.page.click("#srch-input")
    await writer.press("Control+a Backspace")
    await writer.page.waitForTimeout(number % 500)
    return writer.clickRow(any(number))
  },
  async mentions(writer, number) {
    await writer.clickShown(`button[aria-label=${number % 2 ? "Mentions" : "Updates"}]`)
    await writer.page.waitForTimeout(80 + (number % 700))
    return writer.clickRow(any(number))
  },
  async calendar(writer, number) {
    const isOpen = await writer.page.locator(".calendar").isVisible()
    await writer.clickShown(isOpen ? ".calendar [aria-current=date]" : "header button")
    await writer.page.waitForTimeout(80 + number)
    return writer.clickRow(any(number))
  },

  tag: staying(() => "End ' #kind '"),
  async clickTag(writer, number) {
    await writer.clickShown(".page .contentTag")
    await writer.page.waitForTimeout(80 + number)
    return writer.clickRow(any(number))
  },
  async slash(writer, number) {
    const place = await writer.ask("caret")
    await writer.press("End")
    await writer.choose(` /${["board", "todo", "h2", "bullet"][number % 4]}`)
    return place
  },
  async mirror(writer) {
    await writer.press("End Enter")
    // The caret is then in a mirror, whose text belongs to another item, so no place is expected.
    await writer.choose("((ideas")
    return undefined
  },
  date: staying(() => "End ' tomorrow' Tab ' '"),
  template: staying(() => "End ' #template '"),
  todo: staying(() => "Control+Alt+9"),
  dialog: staying(number => `${["Alt+Control+m", "Shift+F10", "Alt+Control+h", "Control+k"][number % 4]} Escape`),
  async remove(writer) {
    const place = await writer.ask("caret")
    // Noted before the keys are pressed, while the caret still tells which item will go.
    if (place) writer.gone.add(place.path[0]!)
    await writer.press("Control+Shift+Backspace")
    return undefined
  },
  async select(writer, number) {
    await writer.press("Shift+ArrowDown Shift+ArrowDown")
    return writer.clickRow(any(number))
  },
  async drag(writer, number) {
    const rows = (await writer.ask("rows")).filter(row => row.bullet)
    // The shift lets one number choose two rows: with 10 rows, 100 takes index 0 as the start and
    // 12 % 10 = 2 as the goal. Both may be the same row.
    const [from, to] = [any(number)(rows)?.bullet, any(number >> 3)(rows)?.bullet]
    if (!from || !to) return undefined
    const { mouse } = writer.page
    await mouse.move(from.x, from.y)
    await mouse.down()
    await mouse.move(from.x, from.y + 5)
    await mouse.move(to.x + 10, to.y + 12, { steps: 10 })
    await mouse.up()
    await writer.page.waitForTimeout(80 + (number % 400))
    return writer.clickRow(any(number))
  },
}

/**
 * Whole seconds since a fixed moment, not the milliseconds of `Date.now()`.
 */
const featureTime = () => Math.floor(Date.now() / 1000) - 1_652_832_000

async function unused(writer: Writer, ids: string[], number: number) {
  const free = []
  // Asks for one item after the other whether the writer is in it. If none is free the answer is
  // undefined, and the callers then send nothing.
  for (const id of ids) if (!writer.gone.has(id) && !(await writer.isInUse(id))) free.push(id)
  return free[number % (free.length || 1)]
}

const changeOwn =
  (operation: (projectid: string, number: number) => [string, object]) => async (writer: Writer, number: number) => {
    // Chosen when the action runs and not when the story begins, because what is in use changes
    // all the time.
    const id = await unused(writer, writer.news.own, number)
    if (id) await writer.outline.client.push([operation(id, number)])
  }
const changeListed =
  (operation: (projectid: string, number: number) => [string, object]) => async (writer: Writer, number: number) => {
    const id = await unused(writer, writer.news.listed, number)
    // Sent by the owner, so to the writer it is a change made by another user.
    if (id) await writer.owner.push([operation(id, number)])
  }

/** What the writer's other device does, and the owner of a list that the two share. */
const others: Record<string, (writer: Writer, number: number) => Promise<unknown>> = {
  edit: changeOwn((projectid, number) => ["edit", { projectid, name: `news ${number}` }]),
  complete: changeOwn((projectid, number) => [number % 3 ? "complete" : "uncomplete", { projectid }]),
  async move(writer, number) {
    const id = await unused(writer, writer.news.own, number)
    const parents = (await recordsOf(writer.outline.client)).filter(({ ch }) => ch?.length)
    // A multiple of 3 moves the item to the top level; a number of 4 takes a parent among the
    // items that have children.
    const parentid = number % 3 ? parents[number % parents.length]!.id : "None"
    if (id && id !== parentid) {
      await writer.outline.client.push([["move", { projectid: id, parentid, priority: number % 4 }]])
    }
  },
  async remove(writer, number) {
    const projectid = await unused(writer, writer.news.own, number)
    if (!projectid) return
    // Noted before the change is sent, so that no other action picks the item while it is being
    // deleted.
    writer.gone.add(projectid)
    await writer.outline.client.push([["delete", { projectid }]])
  },
  async create(writer, number) {
    const id = generateGuid()
    // From now on the other actions may choose the new item too.
    writer.news.own.push(id)
    const project_trees = JSON.stringify([{ id, nm: `news ${number}` }])
    const place = { parentid: "None", starting_priority: number % 7 }
    await writer.outline.client.push([["bulk_create", { ...place, project_trees }]])
  },
  rename: (writer, number) => writer.outline.client.post("/change_name", { name: `Writer ${number}` }),

  editListed: changeListed((projectid, number) => ["edit", { projectid, name: `news ${number}` }]),
  completeListed: changeListed((projectid, number) => [number % 3 ? "complete" : "uncomplete", { projectid }]),
  async mention(writer, number) {
    const [{ user }, { user: owner }] = [await writer.outline.client.data(), await writer.owner.data()]
    const ts = featureTime()
    const nm = `news ${number} <mention class="mention" id="${user.id}" by="${owner.id}" ts="${ts}"> </mention>`
    // The same time stands in the markup and in the metadata, where the key joins the ids of the
    // mentioned and the mentioning user.
    const item = { id: generateGuid(), nm, metadata: { changes: { mn: { [`${user.id}_${owner.id}`]: ts } } } }
    const place = { parentid: writer.listId, starting_priority: number % 3 }
    await writer.owner.push([["bulk_create", { ...place, project_trees: JSON.stringify([item]) }]])
  },
  async read(writer, number) {
    const items = await recordsOf(writer.owner)
    // Two numbers out of three mark a single item as read, the third the list as a whole.
    const keys = number % 3 ? [items[number % items.length]!.id] : [`${writer.listId}.all`]
    const read_state_changes = Object.fromEntries(keys.map(key => [key, featureTime()]))
    await writer.outline.client.push([["set_read_state", { read_state_changes }]])
  },
  async share(writer) {
    const { listId: projectid, owner, outline, gone } = writer
    // `delete` answers false when the list is already shared, so a second sharing in a row does
    // nothing.
    if (!gone.delete(projectid)) return
    const access_token = generateGuid()
    await owner.push([
      ["share", { projectid }],
      ["add_shared_url", { projectid, permission_level: 2, access_token }],
    ])
    await outline.client.post("/add_shared_subtree", await outline.client.post("/get-share-id", { access_token }))
  },
  async unshare(writer) {
    // Words written in the list leave the search with this, and a later `share` can open the list
    // again.
    writer.gone.add(writer.listId)
    await writer.owner.push([["unshare", { projectid: writer.listId }]])
  },
}
