/*
 * Runs search queries against one outline in a real page and compares the rows that are left, with
 * their highlights, to expected text. A single outline is opened and prepared before the tests,
 * then shared by them, so the cases must leave its items unchanged. Most cases go through
 * `search`, which fills the box, starts the search through the page's own service, waits until it
 * is over and turns the matching rows into a string. Expected rows therefore depend on both the
 * item texts and the states and times set during preparation.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"

const items = [
  "food / foo-bar / x#tag / c++x / or / R&amp;D",
  "Crème brûlée / cafe\u0301 noir / 東京タワーの夜 / 1東京 / 用Excel做表 / #会議室 / #会議 / “l’été”",
  'say "hi there" / red apple / green apple // ripe pear / <b>bo</b>ld &amp; true',
  "<i>slanted</i> / plain // <u>lined</u>",
  "+ closed{deep{treasure}} / ✓ done{below}",
  "task / old task / big / medium / prose / shared / original{inner} / target / link / recent / finished",
].join(" / ")

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline(items)
  // Uncaught errors in the page don't fail a test by themselves, so they are gathered here and
  // checked at the end.
  const failures: Error[] = []
  outline.page.on("pageerror", error => failures.push(error))
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const { root } = ioc("item")
    const named = (name: string) => root.children.find((item: any) => item.name === name)
    ioc("undo").batch.sync(() => {
      const types = { task: "todo", "old task": "check", medium: "h2", prose: "p" }
      for (const [name, layoutMode] of Object.entries(types))
        named(name).setMetadata((metadata: object) => void Object.assign(metadata, { layoutMode }))
      named("big").setMetadata((metadata: object) => void Object.assign(metadata, { fmt: "h1" }))
      named("shared").applyLocalShare()
      // Index 1 puts it after "deep". "is:mirror" and "inner" still expect a single row.
      named("closed").mirrorUnder([named("original")], 1)
      named("link").applyLocalEdit(`<a href="${named("target").fullUrl}">link</a>`)
      named("finished").applyLocalComplete()
    })
  })
  await outline.served()
  // Runs after the operations above, so that the times written here are the ones that count.
  // "finished" keeps the completion time it got there, which is why "completed:1d" finds it but
  // not "done", at 100 hours.
  await outline.page.evaluate(() => {
    const { root } = (globalThis as any).ioc("item")
    const ago = (hours: number) => root.projectTree.getClientTimestampForTimestamp(Date.now() - hours * 3_600_000)
    root.forEachItemInSubtree((item: any) => {
      item.lm = root.projectTree.getClientTimestampForTimestamp(new Date(2020, 2, 10).getTime())
      if (item.name === "done") item.cp = ago(100)
      if (item.name === "recent") Object.assign(item, { lm: ago(2), lmb: 4711 })
      // Eight days before March 10 is March 2, which is also where February 31, 2020 rolls over
      // to. So "2/31/2020@00:01" lies just after this item's time and finds it.
      if (item.name === "food") item.lm -= 86_400 * 8
    })
  })
  await outline.page.click("#srch-input")
  // Vitest calls a function returned from `beforeAll` once the tests are done.
  return () => expect(failures).toEqual([])
})
// `outline` is still undefined if opening it failed.
afterAll(() => outline?.close())

/** The rows that match, with what is highlighted in brackets. */
async function search(query: string): Promise<string> {
  await outline.page.fill("#srch-input", "")
  await outline.page.fill("#srch-input", query)
  await outline.page.evaluate(() => {
    // Not by the key: a list of suggestions would take it.
    const { ioc } = globalThis as any
    ioc("search").search(document.querySelector<HTMLInputElement>("#srch-input")!.value)
  })
  // Rows read earlier could be only part of the result.
  await outline.page.waitForFunction(() => !(globalThis as any).ioc("search:ui:state").isSearchInProgress)
  return outline.page.evaluate(() => {
    const write = (node: Node): string => {
      const text = node instanceof Text ? node.data : [...node.childNodes].map(write).join("")
      return node instanceof Element && node.matches(".contentMatch") ? `[${text}]` : text
    }
    const contents = (row: Element) => [...row.querySelectorAll(":scope > :is(.name, .notes) > .content")]
    // The root is left out, as it is no row of its own. Highlights that touch are joined: "[
    // ][\"]" reads "[ \"]".
    return [...document.querySelectorAll(".page .project.matches:not(.root)")]
      .map(row => contents(row).map(write).filter(Boolean).join(" // ").replaceAll("][", ""))
      .join(" / ")
      .replace(/[\u200b\ufeff]/g, "")
  })
}

// An empty string expects no rows. Plain words match from the start of a word, and a trailing
// space asks for the whole word: "foo" finds "food" and "foo-bar", "foo " only the latter.
// Operators filter without highlighting. An exclusion belongs to its own alternative, so in "below
// OR done OR food -is:complete" it leaves "done" in.
test.each([
  ["foo", "[foo]d / [foo]-bar"],
  ["foo ", "[foo]-bar"],
  ["ood", ""],
  ["ſay", '[say] "hi there"'],
  ["#tag", "x[#tag]"],
  ["c++ ", "[c++]x"],
  ["CREME brûl", "[Crème] [brûl]ée"],
  ["café noi", "[cafe\u0301] [noi]r"],
  ["l'ete", "“[l’été]”"],
  ["“hi there”", 'say "[hi there]"'],
  ["タワー", "東京[タワー]の夜"],
  ["東京", "[東京]タワーの夜 / 1[東京]"],
  ["東京1", ""],
  ["excel ", "用[Excel]做表"],
  ["xcel", ""],
  ["会議 ", "#[会議]室 / #[会議]"],
  ["#会議 ", "[#会議]"],
  ['"d app"', "re[d app]le"],
  ['"hi there"x', ""],
  ['apple -"red a"', "green [apple] // ripe pear"],
  ["apple pear", "green [apple] // ripe [pear]"],
  ["bold &", "[bold] [&] true"],
  ["r&d", "[R&D]"],
  ["apple -red", "green [apple] // ripe pear"],
  ["red pear OR treasure", "[treasure]"],
  ["or ", "[or]"],
  ["red OR", "[red] apple"],
  ["inner", "[inner]"],
  ["is:complete", "done / finished"],
  ["below OR done OR food -is:complete", "[food] / [done] / [below]"],
  ["below -is:complete OR done -is:complete OR food -is:complete", "[food]"],
  ["is:shared", "shared"],
  ["is:shared-with-me", ""],
  ["is:mirror", "original"],
  ["is:backlink", "link"],
  ["is:todo", "task / old task"],
  ["is:h1", "big"],
  ["IS:H2", "medium"],
  ["text:h2", "medium"],
  ["is:paragraph", "prose"],
  ["has:note", "green apple // ripe pear / plain // lined"],
  ["text:bold", "bold & true"],
  ["text:italic", "slanted"],
  ["text:underline", "plain // lined"],
  ["changed:3h", "recent"],
  ["changed:1h", ""],
  ["last-changed:1d", "recent"],
  ["changed:130", "recent"],
  ["changed:2w", ""],
  ["completed:1d", "finished"],
  ["completed:9999d", "done / finished"],
  ["completed-since:1/1/1999", "done / finished"],
  ["last-changed-since:3/10/2020@00:00:01", "recent"],
  ["last-changed-before:3/10/2020", "food"],
  ["last-changed-before:2/32/2020", ""],
  ["last-changed-before:2/31/2020@00:01", "food"],
  ["changed-by:others", "recent"],
  ["food changed-by:ME OR recent last-changed-by:me", "[food]"],
  ["changed-by:bob", ""],
  ["is:nothing", ""],
  ['"hi', 'say ["hi] there"'],
  ["( [a-z]* \\ $^ .+? \ud83d", ""],
])("%s", async (query, rows) => {
  expect(await search(query)).toBe(rows)
})

test.each(["-", "OR", '""', "  ", '- OR -""'])("'%s' is no search", async query => {
  await search(query)
  expect(await outline.page.locator(".page.searching, .matching-node").count()).toBe(0)
  expect(await outline.page.inputValue("#srch-input")).toBe(query)
})

// The 5001 quotes are an odd number: pairs enclose a space, and the last one, left open, is
// searched for as a character.
test.each([
  ["one word", "x".repeat(50_000), ""],
  ["alternatives", `${Array.from({ length: 1000 }, (_, count) => `w${count}x`).join(" OR ")} OR red`, "[red] apple"],
  ["quotes", '" '.repeat(5001), 'say[ "]hi[ ]there["]'],
])("a very long query of %s is answered", async (_, query, rows) => {
  expect(await search(query)).toBe(rows)
})

test("half an emoji, left by a careless cut, is searched for like any text", async () => {
  await outline.page.evaluate(() => (globalThis as any).ioc("search").search("food OR \ud83d"))
  // Polls because nothing here waits for the search to end. Only "food" matches, so the half adds
  // nothing to the count.
  await expect.poll(() => outline.page.locator(".matching-node").textContent()).toBe("1 matching node.")
})
