import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import { page, userEvent } from "vitest/browser"
import { focusItemNameEnd } from "../../editor/caret"
import { App, type Provider } from "../../metal/app"
import { hooks, ioc, reactor, uiDecorators } from "../../metal/registries"
import { putGlobalStyle } from "../../org/kit/style/global-style"
import { shell } from "../../org/ports/shell"
import { getAppState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { addChild } from "../commands/items"
import { navigate } from "../commands/location"
import { itemSelectAll, itemSelection } from "../commands/selection"
import { clearItemSelection } from "../commands/selection/change-selection"
import { getMainProjectTree } from "../lookups/open-trees"
import type { ItemRecord } from "../model/item-record"
import { nameContent, rowOf, rowToEdit } from "../screen/rows"
import { cnf } from "../start/config-defaults"
import { use } from "../start/provider-list"
import { PLACED_CONTROLS } from "./item/row-styles"
import { countRows } from "./window"

/**
 * Only the start of the name counts, so "card, renamed" is still a card.
 */
const is = (item: Item, kind: string) => item.name.startsWith(kind)

/** Adds to rows in every way that features do, by the first word of an item's name. */
const standIn: Provider = {
  register() {
    uiDecorators.decorate("item:prefix", ({ item }, next) => (is(item, "both") ? <i>☐</i> : next()))
    uiDecorators.decorate("item:name:after", ({ item, pieces }, next) => {
      if (is(item, "both")) pieces.push(() => <b>piece</b>)
      return next()
    })
    uiDecorators.decorate("item:placeholder", (item, next) => (item.name === "" && item.focused ? "a hint" : next()))
    uiDecorators.decorate("item:children:after", ({ item, pieces }, next) => {
      if (is(item, "box")) pieces.push(() => <u>add</u>)
      return next()
    })
    reactor.plug({
      reactor: {
        ItemRender: { nameClasses: ({ item, classes }) => is(item, "block") && classes.push("block", PLACED_CONTROLS) },
      },
    })
    // A step that throws must not cost the row: the first test still finds the row of "faulty" and
    // measures its width.
    hooks.middleware("item:classes", ({ item, classes }, next) => {
      if (is(item, "faulty")) throw new Error("a step that throws")
      if (is(item, "moved")) classes.push("moved", PLACED_CONTROLS)
      return next()
    })
    // As with a dashboard, what is a box depends on the zoom.
    hooks.middleware(
      "item:is-scrollable-container:vertical",
      ({ item }, next) =>
        is(item, "box") || (is(item, "card") && item.parent?.name === getAppState().currentItem?.name) || next(),
    )
    // Forces a redraw after the letter has reached the page but before the item has taken it over,
    // when the text on the screen is the only place that holds it.
    hooks.middleware("editor:input", ({ editor }, next) => {
      if (editor.item && is(editor.item, "eager")) {
        editor.item.markChanged()
        void shell.rerenderApp()
        shell.drawNow()
      }
      return next()
    })
    putGlobalStyle(".name.block", { display: "block" })
    putGlobalStyle(".moved > .name", {
      "> .bullet": { top: 30, left: "auto", right: 0, "> .zoomBulletIcon": { display: "none" } },
      "> .expand": { color: "rgb(1, 2, 3)" },
    })
    // A box of 300 px scrolls its own rows, so a long list in it is drawn in part, apart from the
    // page's scrolling.
    putGlobalStyle(".vertical-scrollable-container", { height: 300, overflowY: "auto" })
  },
}

/**
 * Looked up by the path of the request. The polling interval of 3,600,000 ms is an hour, which
 * keeps polls out of the tests.
 */
const replies: Record<string, object> = {
  "/get_user_data/": { user: { id: 7, email: "ann@mail.org" }, settings: { features: {} }, features: [] },
  "/get_initialization_data": {
    projectTreeData: {
      mainProjectTreeInfo: {
        rootProject: null,
        rootProjectChildren: [],
        initialMostRecentOperationTransactionId: "1",
        initialPollingIntervalInMs: 3_600_000,
        serverExpandedProjectsList: [],
        isReadOnly: false,
        ownerId: 7,
        dateJoinedTimestampInSeconds: 0,
        shareType: null,
      },
      auxiliaryProjectTreeInfos: [],
    },
    globals: [],
  },
  "/push_and_poll": {
    results: [
      {
        new_most_recent_operation_transaction_id: "1",
        concurrent_remote_operation_transactions: [],
        // Without it a page that pushes again would take back all that the tests have made.
        server_run_operation_transaction_json: JSON.stringify({ id: 1, client_timestamp: 1, ops: [] }),
      },
    ],
  },
}

await Promise.all(use([]))

beforeAll(async () => {
  // The sheet needs 700 px for its rows and 56 px of padding on either side, 812 in all, so at
  // this width it has its full size.
  await page.viewport(1000, 800)
  for (const method of ["log", "debug", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  // Each call gets a new Response, since a body can be read only once. A path without a reply
  // answers with an empty object.
  vi.spyOn(window, "fetch").mockImplementation(
    async input =>
      new Response(JSON.stringify(replies[new URL(String(input)).pathname] ?? {}), { headers: { plclientid: "1" } }),
  )
  await App.start({ use: list => [standIn, ...use(list)], cnf })
  await vi.waitUntil(() => ioc("app:is-initialized")(), 60_000)
})

const root = () => getMainProjectTree().rootProject
const change = <T,>(action: () => T) => ioc("undo").batch.sync(action)
const many = (count: number) => Array.from({ length: count }, (_, index) => ({ nm: `row ${index}` }))
const zoom = (item: Item) => navigate(item.projectReference, null, false)
/**
 * The child selectors keep the search to the row's own name; without them a part of a child's row
 * could match.
 */
const part = (item: Item, selector: string) => rowOf(item)!.querySelector<HTMLElement>(`:scope > .name ${selector}`)!
const rect = (item: Item, selector: string) => part(item, selector).getBoundingClientRect()
/**
 * The time-out set within the frame runs after that frame's other callbacks, so what they draw is
 * there.
 */
const frame = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)))

/** Makes the items, all open. */
function show(...records: object[]): Item[] {
  // Appended in the given order, so the returned items can be taken apart by position. Items
  // without children are left as they are.
  const items = change(() => root().createUnder(records as ItemRecord[], root().children.length))
  for (const item of items) item.forEachItemInSubtree(each => void (each.children.length && (each.isExpanded = true)))
  void shell.rerenderApp()
  return items
}

// The caret and the selection go first, while their rows still exist, and the zoom returns to the
// root, so that no item is deleted while it is the page.
beforeEach(() => {
  ;(document.activeElement as HTMLElement).blur()
  clearItemSelection()
  zoom(root())
  change(() => {
    // The length is read anew in each round, because a deletion shortens the list.
    while (root().children.length) root().children.at(-1)!.applyLocalDelete()
  })
  scrollTo(0, 0)
})

test("a long name stays beside its prefix when a piece follows, on a sheet with 700 px for its rows", () => {
  const [faulty, both] = show({ nm: "faulty" }, { nm: `both ${"and more ".repeat(30)}` }) as [Item, Item]
  expect(rect(both, ".content").left).toBeGreaterThanOrEqual(rect(both, ".prefix").right)
  // With its top above the prefix's lower edge the name begins on the same line; a name too wide
  // for the line would otherwise drop below.
  expect(rect(both, ".content").top).toBeLessThan(rect(both, ".prefix").bottom)
  expect(rowOf(faulty)!.offsetWidth).toBe(700)
})

test("placed controls stand where those of a plain row do, until a feature moves them", () => {
  const ch = [{ nm: "child" }]
  const [plain, block, moved] = show({ nm: "plain", ch }, { nm: "block", ch }, { nm: "moved", ch }) as [
    Item,
    Item,
    Item,
  ]
  // Measured from the row's own corner, since the rows compared stand at different heights of the
  // page.
  const place = (item: Item, control: string) => {
    const [{ left, top, width }, row] = [rect(item, control), rowOf(item)!.getBoundingClientRect()]
    return [left - row.left, top - row.top, width]
  }
  for (const control of [".bullet", ".expand"]) expect(place(block, control)).toEqual(place(plain, control))
  // A bullet 18 px wide at the right edge of a 700 px row begins at 682, and the feature's rule
  // puts it 30 px down.
  expect(place(moved, ".bullet")).toEqual([700 - 18, 30, 18])
  const arrow = (item: Item) => getComputedStyle(part(item, ".expand svg"))
  expect([arrow(moved).display, arrow(moved).color, arrow(plain).display]).toEqual(["block", "rgb(1, 2, 3)", "none"])

  // The name now begins 40 px to the left of its row, yet the bullet has to keep its distance from
  // the row.
  rowOf(block)!.style.setProperty("--name-left-overhang", "40px")
  expect(
    rowOf(block)!.getBoundingClientRect().left - rowOf(block)!.querySelector(".name")!.getBoundingClientRect().left,
  ).toBe(40)
  expect(place(block, ".bullet")).toEqual(place(plain, ".bullet"))
})

test("an empty row shows a hint while it has the caret, and an empty box its pieces", async () => {
  const [empty, box] = show({ nm: "" }, { nm: "box" }) as [Item, Item]
  expect(rowOf(box)!.querySelector("u")).not.toBeNull()
  nameContent(rowOf(empty))!.focus()
  await expect.poll(() => rowOf(empty)!.textContent).toBe("a hint")
  nameContent(rowOf(box))!.focus()
  await expect.poll(() => rowOf(empty)!.textContent).toBe("")
})

test.each([true, false])(
  "a row drawn for the caret has its hint at once, and keeps it if the caret comes: %s",
  async comes => {
    const [empty] = show({ nm: "" }) as [Item]
    // The hint is read straight away, without a poll: the row is drawn as if it had the caret, and
    // loses the hint within a frame if the caret doesn't come.
    const row = rowToEdit(empty)!
    expect(row.textContent).toBe("a hint")
    if (comes) nameContent(row)!.focus()
    await frame()
    expect(row.textContent).toBe(comes ? "a hint" : "")
  },
)

test("a long box draws its new last item, keeps the row with the caret, and comes back where it was", async () => {
  const [box, other] = show({ nm: "box", ch: many(300) }, { nm: "other" }) as [Item, Item]
  const list = () => rowOf(box)!.querySelector(".children")!
  // Index 300 is the place after the last of the 300 rows, so the box must scroll to its end to
  // show the new one.
  addChild(box.projectReference, 300)
  await frame()
  // A precision of -2 allows a difference of up to 50 px.
  expect(list().getBoundingClientRect().bottom - document.activeElement!.getBoundingClientRect().bottom).toBeCloseTo(
    0,
    -2,
  )

  // This leaves the row with the caret far outside the drawn part. It has to stay in the document
  // all the same, or the keys typed next would reach nothing.
  list().scrollTop = 4000
  await frame()
  expect(list().querySelectorAll(".project").length).toBeLessThan(120)
  await userEvent.keyboard("last")
  await expect.poll(() => box.children.at(-1)!.name).toBe("last")

  list().scrollTop = 2000
  const atTop = () => {
    const { left, top } = list().getBoundingClientRect()
    return document.elementFromPoint(left + 100, top + 10)!.textContent
  }
  // The rows of a far place may come a frame later.
  await expect.poll(atTop).toMatch(/^row \d+$/)
  const before = atTop()
  zoom(other)
  // Looking up the row draws the other page, so the box really leaves the screen before the zoom
  // goes back.
  rowOf(other)
  zoom(root())
  expect(atTop()).toBe(before)
})

test("a letter stays when a feature draws its row before it is read", async () => {
  const [item] = show({ nm: "eager" }) as [Item]
  focusItemNameEnd(rowOf(item)!)
  await userEvent.keyboard("ly")
  expect(nameContent(rowOf(item))!.textContent).toBe("eagerly")
  // The batch changes nothing itself, so the name can only have come from the typed text.
  change(() => {})
  expect(item.name).toBe("eagerly")
})

test("what was counted as a box under one zoom is counted anew under another", () => {
  const [deck] = show({ nm: "deck", ch: [{ nm: "card", ch: many(5) }] }) as [Item]
  const card = deck.children[0]!
  zoom(deck)
  // The edit makes the card be counted while the zoom is on the deck. There it is a box, and
  // counts as 1 whatever it holds.
  change(() => card.applyLocalEdit("card, renamed"))
  rowOf(card)
  expect(countRows(card)).toBe(1)
  zoom(root())
  // Under the root the card is no box: the deck, the card and 5 rows make 7, and the card's row
  // holds 5.
  expect([countRows(deck), rowOf(card)!.querySelectorAll(".project").length]).toEqual([7, 5])
})

test("a mirror far below what is drawn is counted with what its original holds now", () => {
  const [original] = show({ nm: "original", ch: [{ nm: "inner", ch: many(2) }] }, ...many(200)) as [Item]
  const [mirror] = change(() => root().mirrorUnder([original], 201)) as [Item]
  mirror.isExpanded = true
  // The mirror comes after 201 items and isn't drawn, so it has no row. Its count is the mirror,
  // "inner" and 2 rows, 4 in all; 3 more rows below "inner" make it 7.
  expect([rowOf(mirror), countRows(mirror)]).toEqual([null, 4])
  change(() => original.children[0]!.createUnder(many(3), 0))
  expect([rowOf(mirror), countRows(mirror)]).toEqual([null, 7])
  // The row holds 6 others, which is the count of 7 without the mirror itself.
  expect(rowToEdit(mirror)!.querySelectorAll(".project")).toHaveLength(6)
})

test("all of a long selection is dragged, and its menu has a row to stand at", () => {
  const [first] = show(...many(1000)) as [Item]
  rowOf(first)
  itemSelectAll()
  // Only part of the 1000 rows is drawn, so the selection must name a row that is really in the
  // document.
  expect(itemSelection.uiState.lastSelectedProject?.isConnected).toBe(true)

  const startDesktopDragging = vi.spyOn(ioc("moving"), "startDesktopDragging").mockImplementation(() => {})
  part(first, ".bullet").dispatchEvent(new MouseEvent("mousedown", { bubbles: true }))
  // The press was at 0, where an event without coordinates stands, so this is a move of 10 px,
  // enough to begin a drag.
  dispatchEvent(new MouseEvent("mousemove", { clientX: 10 }))
  expect(startDesktopDragging.mock.calls[0]![0].items).toHaveLength(1000)
})
