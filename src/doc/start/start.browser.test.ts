/*
 * Starts the whole application once in a real browser, with canned answers in place of the
 * service, and writes down each noted step in one shared list. The first tests read that list and
 * the muted console to check the order of the start. The later ones work on the same running page
 * and its three items, so they depend on what earlier tests left behind: the name of the third
 * item, the current item and the theme all carry over.
 */
import { createElement } from "react"
import { beforeAll, expect, test, vi } from "vitest"
import { page } from "vitest/browser"
import { App, type Provider } from "../../metal/app"
import { hooks, ioc, reactor, uiDecorators } from "../../metal/registries"
import { crosscheckFields } from "../../org/envoy/session"
import { pageGlobals } from "../../org/platform/page-globals"
import { guides } from "../../org/ports/guides"
import { pageStart } from "../../org/ports/page"
import { getAppState, subscribeToAppState, updateState } from "../../org/state/store"
import { getMainProjectTree } from "../lookups/open-trees"
import { DocumentSettings } from "../trees/document-settings"
import { cnf } from "./config-defaults"
import { keepTypedText, restoreTypedText } from "./global-handlers/typed-text"
import { features, use } from "./provider-list"

/**
 * Three items below the root: a holds b, and c stands beside a. The polling interval of 3,600,000
 * ms is one hour, so it doesn't run out during the tests. The owner has the id of the user in the
 * replies, 7.
 */
const tree = {
  rootProject: null,
  rootProjectChildren: [
    {
      id: "00000000-0000-0000-0000-00000000000a",
      nm: "a",
      ch: [{ id: "00000000-0000-0000-0000-00000000000b", nm: "b" }],
    },
    { id: "00000000-0000-0000-0000-00000000000c", nm: "c" },
  ],
  initialMostRecentOperationTransactionId: "1",
  initialPollingIntervalInMs: 3_600_000,
  serverExpandedProjectsList: [],
  isReadOnly: false,
  ownerId: 7,
  dateJoinedTimestampInSeconds: 0,
  shareType: null,
}
/**
 * Answers by path; a path that isn't listed gets an empty object. The answer to a push repeats the
 * transaction id "1" that the tree starts with and holds no remote operations, so it brings no
 * change to the outline.
 */
const replies: Record<string, object> = {
  "/get_user_data/": { user: { id: 7, email: "ann@mail.org" }, settings: { features: {} }, features: [] },
  "/get_initialization_data": {
    projectTreeData: { mainProjectTreeInfo: tree, auxiliaryProjectTreeInfos: [] },
    globals: [["PLORIN_ENV", "test"]],
  },
  "/push_and_poll": {
    results: [{ new_most_recent_operation_transaction_id: "1", concurrent_remote_operation_transactions: [] }],
  },
}

const steps: string[] = []
const note = (name: string) => void steps.push(name)

/** Writes down what the start asks of the features, and lets them do it. */
const listener: Provider = {
  // The functions are taken out before bind puts the wrappers in their place, because each wrapper
  // notes its step and then calls the one it replaced.
  boot() {
    const { renderApp, initSearchIndex, initTagging, initStarredLocations, initSearchState } = pageStart
    pageStart.bind({
      initSearchIndex(...all) {
        note("search index")
        return initSearchIndex(...all)
      },
      initTagging(...all) {
        note("tagging")
        initTagging(...all)
      },
      // The location is set only after the trees are made, so the first render has no current item
      // and is noted as "render of null".
      renderApp(state) {
        note(`render of ${state.currentItem}`)
        renderApp(state)
      },
      initStarredLocations() {
        note("stars")
        initStarredLocations()
      },
      initSearchState(id) {
        note("search state")
        initSearchState(id)
        // Notes just the first change of state after the search state is set up, which in the
        // start is the one that brings the location. The callback needs `stop`, so it must not run
        // before subscribeToAppState has returned.
        const stop = subscribeToAppState(({ currentItem }) => {
          note(`location ${currentItem?.id}, pushes go as ${crosscheckFields().crosscheck_user_id}`)
          stop()
        })
      },
    })
    guides.bind({ fireTrackerEvent: note })
  },
}

// At the top level no limit runs: on a busy machine the many hundred modules take longer than a hook may.
await Promise.all(use([]))

beforeAll(async () => {
  // Muted calls are still recorded, and a later test searches those of console.log for failures.
  for (const method of ["log", "debug"] as const) vi.spyOn(console, method).mockImplementation(() => {})
  // The address must be absolute, since new URL throws on a bare path. Each call builds its own
  // Response because a body can be read only once.
  vi.spyOn(window, "fetch").mockImplementation(async input => {
    const path = new URL(String(input)).pathname
    note(`ask ${path}`)
    return new Response(JSON.stringify(replies[path] ?? {}), { headers: { plclientid: "client1" } })
  })
  // Every step ends with next(), so the features' own steps still run after the note.
  hooks.plug({
    "item:post-init": (visit, next) => {
      note(`enter ${visit.item.nm ?? ""} ${visit.level}`)
      return next()
    },
    "item:post-init:backtrack": (visit, next) => {
      note(`leave ${visit.item.nm ?? ""}`)
      return next()
    },
    "app:trees-created": (_, next) => {
      note("trees")
      return next()
    },
    "app:init": (_, next) => {
      // Read inside the hook, this shows that the flag is already set when "app:init" runs.
      note(`app:init at ${getAppState().currentItem?.id}, initialised: ${ioc("app:is-initialized")()}`)
      return next()
    },
  })
  reactor.plug({
    reactor: {
      State: { init: () => note("State/init") },
      Globals: { init: () => note(`Globals/init ${pageGlobals.PLORIN_ENV}`) },
      App: { init: () => note("App/init"), start: () => note("App/start") },
      URL: { open: () => note("URL/open") },
    },
  })
  await App.start({ use: list => [listener, ...use(list)], cnf })
  await vi.waitFor(() => expect(steps).toContain("App/start"))
})

test("the user's plug-ins stand after all features and before the start itself", async () => {
  const mine = { name: "mine" }
  Object.assign(globalThis, { _PLORIN_PLUGINS_FOR_HACKERS: [mine] })
  const list = await Promise.all(use([]))
  // The features take the places 0 to features.length - 1, so the plug-in comes directly after
  // them.
  expect(list.indexOf(mine)).toBe(features.length)
  expect(list.at(-1)).toMatchObject({ default: { name: "doc/start/boot" } })
})

test("no feature fails to start", () => {
  // The arguments of all calls become one list, so the phrase is found at the start of any
  // argument, not just the first.
  const lines = vi.mocked(console.log).mock.calls.flat().map(String)
  expect(lines.filter(line => line.startsWith("Failed to"))).toEqual([])
})

test("the start goes through its steps in their order", () => {
  const first = steps.slice(0, steps.indexOf("App/start") + 1)
  const expected = [
    "ask /get_user_data/",
    "ask /get_initialization_data",
    "State/init",
    "Globals/init test",
    "search index",
    "tagging",
    "render of null",
    "enter Home 1",
    "enter a 2",
    "enter b 3",
    "leave b",
    "leave a",
    "enter c 2",
    "leave c",
    "leave Home",
    "trees",
    "stars",
    "search state",
    "location None, pushes go as 7",
    "app:init at None, initialised: true",
    "App/init",
    "URL/open",
    "documentReady",
    "App/start",
  ]
  // Features ask the service and tell the guides what they like in between.
  expect(first.filter(step => expected.includes(step))).toEqual(expected)
  // These are a, b and c; the root is visited as "Home" at level 1 but isn't counted here.
  expect(getMainProjectTree().getStats().items).toBe(3)
})

test("text typed just before the page closes becomes an edit at the next start, unless the item has changed", () => {
  const id = "00000000-0000-0000-0000-00000000000c"
  const item = getMainProjectTree().getItemById(id)!
  // A row made by hand, with the item's id on the outer element and the selection inside the
  // editable part, stands in for one being typed in.
  const row = document.createElement("div")
  row.innerHTML = '<div class="name"><div class="content" contenteditable="true">see <b>you</b></div></div>'
  row.className = "project"
  row.setAttribute("projectid", id)
  document.body.append(row)
  const content = row.querySelector<HTMLElement>(".content")!
  content.focus()
  getSelection()!.selectAllChildren(content)

  keepTypedText()
  // Keeping the text only stores it. The item changes when the text is restored, and the stored
  // entry goes away with that.
  expect(item.nm).toBe("c")
  row.remove()
  restoreTypedText()
  expect([item.nm, localStorage.getItem("typedText")]).toEqual(["see <b>you</b>", null])

  document.body.append(row)
  content.textContent = "late"
  content.focus()
  getSelection()!.selectAllChildren(content)
  keepTypedText()
  row.remove()
  // The item gets another name between keeping and restoring, so "late" is dropped instead of
  // overwriting the newer edit.
  item.applyLocalEdit("changed elsewhere")
  restoreTypedText()
  expect(item.nm).toBe("changed elsewhere")

  localStorage.setItem("typedText", "kept by a page that the browser then brought back")
  // `persisted` marks a page that the browser brings back alive from its cache. The stored text
  // must go then, or a later start would apply it.
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }))
  expect(localStorage.getItem("typedText")).toBeNull()
})

test("a link that the host opens is followed", () => {
  const { apphooks } = globalThis as any
  expect(apphooks.haveUnsavedChanges()).toBe(true)
  // The link names the item by the last twelve digits of its id. Following it leaves a as the
  // current item for the tests below.
  expect(apphooks.navigateToInternalLink(`${location.origin}/#/00000000000a`)).toBe(true)
  expect(getAppState().currentItem!.nm).toBe("a")
})

test("settings of the document live in its root, by path", () => {
  const { i: settings } = DocumentSettings
  // Dots part the steps of a path and brackets keep a key whole, so "2026.12" stays one key below
  // months.
  settings.write("dailyNotes.months[2026.12]", "id")
  expect(getMainProjectTree().rootProject.metadata.toJSON().dailyNotes).toEqual({ months: { "2026.12": "id" } })
  // Clearing leaves null at the path, and reading below that null gives undefined. Unsetting
  // removes the key itself, and for a path that doesn't exist it must not create "gone" on the
  // way.
  settings.clear("dailyNotes.months")
  expect([settings.read("dailyNotes.months"), settings.read("dailyNotes.months.x")]).toEqual([null, undefined])
  settings.unset("dailyNotes.months")
  settings.unset("gone.too")
  expect(getMainProjectTree().rootProject.metadata).toMatchObject({ dailyNotes: {} })
  expect(settings.read("gone")).toBeUndefined()
})

test("a theme and a font change the whole page", async () => {
  const { currentItem, settings } = getAppState()
  // The selector for a row's text needs a project inside a project, so the root must be the page's
  // item again.
  updateState({ currentItem: currentItem!.projectTree!.rootProject })
  const look = () =>
    ["body", ".header", ".page .project .project .content"].map(selector => {
      const { backgroundColor, color, fontFamily } = getComputedStyle(document.querySelector(selector)!)
      return `${color} on ${backgroundColor} in ${fontFamily.split(",")[0]}`
    })
  updateState({ settings: { ...settings, theme: "dark", font: "courier" } })
  await expect
    .poll(look)
    .toEqual([
      "rgb(255, 255, 255) on rgb(42, 49, 53) in Courier",
      "rgb(255, 255, 255) on rgb(42, 49, 53) in -apple-system",
      "rgb(255, 255, 255) on rgba(0, 0, 0, 0) in Courier",
    ])
})

// The getter is put on the one item a, so c has to be drawn as usual beside the message.
test("an item that can't be drawn costs its own row", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const { rootProject } = getMainProjectTree()
  const [a, c] = rootProject.children
  const rows = () => [...document.querySelectorAll(".page .project .project .content")].map(row => row.textContent)
  // Goes to c, which has no children, and waits until the rows are gone; coming back then draws
  // each row afresh instead of keeping the old one.
  const drawAnew = async () => {
    updateState({ currentItem: c })
    await expect.poll(rows).toEqual([])
    updateState({ currentItem: rootProject })
  }
  Object.defineProperty(a, "note", {
    configurable: true,
    get() {
      throw new Error("broken")
    },
  })
  await drawAnew()
  await expect.element(page.getByText("This item couldn't be shown.")).toBeVisible()
  expect(rows()).toEqual([c!.name])

  // Works only because the getter was defined as configurable.
  Reflect.deleteProperty(a!, "note")
  await drawAnew()
  await expect.poll(rows).toContain("a")
})

test("a step that throws costs its own part; a page that can't be drawn says so and leads home", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const fail = (): never => {
    throw new Error("broken")
  }
  const [a] = getMainProjectTree().rootProject.children
  // This step goes on throwing for a after the return to the root, yet the last line still finds
  // the row's text: only the classes are lost.
  hooks.middleware("item:classes", (value, next) => (value.item === a ? fail() : next(value)))
  // The element throws when React renders it, not while the decorator runs, and only while a is
  // the current item. Going home therefore ends the failure.
  uiDecorators.decorate("page:extras:top", (_, next) => (a!.isCurrentItem ? createElement(fail) : next()))

  updateState({ currentItem: a })
  await expect.element(page.getByText("This page couldn't be shown.")).toBeVisible()
  await page.getByRole("button", { name: "Go to Home" }).click()
  await expect.poll(() => document.querySelector(".page .project .project .content")?.textContent).toBe("a")
})
