/*
 * Drives the app in a real browser through Playwright and checks what guides do to a user's
 * outline. A guide starts through the page's "guides:runner" service, either by its name or, with
 * `play`, from data that a one-time route gives as the service's answer. The tests then read the
 * rows on the page, the written outline and the client's data, mostly by polling, because guides
 * work on after the call that started them. `open` gives a test its own outline and fails it on
 * uncaught page errors, while the tests of built-in guides share one outline and reset its text
 * before each start.
 */
import type { BrowserContext, Page } from "playwright"
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest"
import { type OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import { phones } from "../../../testing/app/phone"
import type { Guide, GuideAction } from "../../model/guide"

/**
 * Takes the same arguments as `openOutline`. It must be called from within a running test, because
 * `onTestFinished` has nothing to attach to elsewhere; a `beforeAll` has to call `openOutline`
 * itself.
 */
async function open(...options: Parameters<typeof openOutline>): Promise<OutlinePage> {
  const outline = await openOutline(...options)
  const errors: string[] = []
  outline.page.on("pageerror", error => errors.push(`${error.stack}`))
  onTestFinished(async () => {
    // Closing comes before the check, so that an error raised up to the last moment still fails
    // the test.
    await outline.close()
    expect(errors).toEqual([])
  })
  return outline
}

/**
 * The function runs inside the page and cannot see this file's variables, so the name goes in as
 * an argument.
 */
const start = (page: Page, name: string) =>
  page.evaluate(name => (globalThis as any).ioc("guides:runner").init(name), name)

/** Plays a guide as if the service had it. */
async function play(page: Page, data: Guide | unknown) {
  // The route answers one request and is then spent, so a test can play several guides in a row,
  // each with its own data. Since the parameter accepts `unknown`, malformed guides compile too.
  await page.route("**/api/g/ann/own/", route => route.fulfill({ json: { data } }), { times: 1 })
  await start(page, "g/ann/own")
}

/**
 * A guide of one step without a headline or buttons, whose reactions run in the given order as
 * soon as the step begins.
 */
const setUp = (...reactions: GuideAction[]): Guide => [{ triggers: [{ triggerType: "stepInitialized", reactions }] }]
const add = (nm: string): GuideAction => ({
  actionType: "injectContent",
  contentToInject: [{ nm }],
  transition: "instant",
})

/**
 * Row 0 is the item that the page is zoomed into, and the visible rows below it follow in document
 * order. This is a snapshot that does not wait, hence the polling around it.
 */
const rowsOf = (page: Page) => page.locator(".page .project > .name > .content").allTextContents()
const titleOf = async (page: Page) => (await rowsOf(page))[0]
/** The outline without the caret. */
const written = async (outline: OutlinePage) => (await outline.show()).replace("|", "")
/**
 * An exact name keeps a short one such as "Go" from matching a longer label that contains it.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true })

/** Clicks where the tooltip's arrow points, as a user who knows nothing else would. */
async function followTooltip(page: Page, { clicks = true } = {}): Promise<string> {
  // Reading the text waits until a tooltip is there, so callers need not wait for the guide to get
  // that far.
  const tooltip = page.locator("#guideTooltip > span")
  const text = await tooltip.innerText()
  // The style holds document coordinates and the mouse needs those of the window, so the scroll
  // offset goes off. Six pixels more lead past the tip of the arrow: a top of 306px with the page
  // scrolled by 200 gives y = 100.
  const point = await page.locator("#guideTooltip").evaluate(({ style }) => ({
    x: Number.parseFloat(style.left) - scrollX,
    y: Number.parseFloat(style.top) - scrollY - 6,
  }))
  // A bullet or expand control may still be fading in, and counts as shown once it is opaque and
  // coloured. Whatever else lies at the point, or a point outside the window, passes at once.
  const isShown = () =>
    page.evaluate(({ x, y }) => {
      const control = document.elementFromPoint(x, y)?.closest(".bullet, .expand")
      if (!control) return true
      const { opacity, color } = getComputedStyle(control)
      return opacity === "1" && color !== "rgba(0, 0, 0, 0)" && control.firstElementChild?.checkVisibility() !== false
    }, point)
  await expect.poll(isShown).toBe(true)
  // Without a click the tooltip stays, and the caller gets its text to check.
  if (clicks) {
    await page.mouse.click(point.x, point.y)
    // The old tooltip must be gone before the next call, which would otherwise read and follow it
    // a second time.
    await tooltip.waitFor({ state: "detached" })
  }
  return text
}

describe("a new user", () => {
  test("finds a welcome in the place of the empty item, with a line to write in, and only once", async () => {
    const outline = await open()
    const { page } = outline
    await page.getByRole("button", { name: /^More/ }).click()
    await page.getByText("Log out").click()
    await page.getByText("Sign up").click()
    await page.fill("input[name=email]", "newcomer@example.org")
    await page.keyboard.press("Enter")
    // With `:focus` in the selector, the text waits until the form has moved on to the password
    // field.
    await page.fill("input[name=password]:focus", "correct horse")
    await page.keyboard.press("Enter")
    await followTooltip(page, { clicks: false })
    // The bar moves the page, and the tooltip with it.
    const bulletAt = async () => (await page.locator(".gid-powerful > .name > .bullet").boundingBox())!.x
    // How far the tooltip's left edge is from the bullet. It has to stay the same while both move.
    const distance = async () =>
      (await page.locator("#guideTooltip").evaluate(({ style }) => Number.parseFloat(style.left))) - (await bulletAt())
    // Both are measured before the bar opens, as the values to compare with.
    const [x, gap] = [await bulletAt(), await distance()]
    await button(page, "Open the left bar").click()
    await expect.poll(bulletAt).toBeGreaterThan(x + 50)
    // Zero digits of precision allow a difference of less than half a pixel.
    await expect.poll(distance).toBeCloseTo(gap, 0)
    await outline.press("'milk'")
    // Checks the title, the last row and the total of five, and leaves open what the three rows
    // between them say.
    expect(await rowsOf(page)).toMatchObject({ 0: "Welcome to Plorin", 4: "milk", length: 5 })
    await outline.served()
    // The top level of the stored outline. One entry there means that the welcome has replaced the
    // empty item and does not stand beside it.
    const home = async () => (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
    expect(await home()).toMatchObject([{ nm: "Welcome to Plorin" }])
    await expect.poll(async () => JSON.parse((await outline.client.data()).settings.saved_views_json)).toHaveLength(2)

    const fetched: string[] = []
    // Listening starts after the first load, so the list holds what the second visit asks for,
    // where a guide's files must not appear again.
    page.on("request", request => fetched.push(request.url()))
    await outline.reload()
    await page.waitForFunction(() => (globalThis as any).ioc("app:is-initialized")())
    await outline.served()
    expect(fetched.filter(url => /onboarding|starter|writing/.test(url))).toEqual([])
    expect(await home()).toHaveLength(1)
  })

  // `sign` tells when to start typing: a selector that has to match or, after "text=", words that
  // the page has to contain. `first` holds keys to press before that.
  test.each([
    { moment: "at once", sign: ".page .content:focus" },
    { moment: "while the guide types", sign: "text=Welc" },
    { moment: "while the page zooms", sign: ".page.zooming" },
    { moment: "in a line of his own", first: "Enter", sign: "text=Welc" },
  ])("who types $moment keeps every letter", async ({ first = "", sign }) => {
    const outline = await open("", { isNewUser: true })
    await outline.press(first)
    const line = "my very first line, typed slowly"
    // Cutting five characters takes off the prefix, so "text=Welc" looks for "Welc".
    await outline.page.waitForFunction(
      sign =>
        sign.startsWith("text=")
          ? document.querySelector(".page")!.textContent.includes(sign.slice(5))
          : document.querySelector(sign),
      sign,
    )
    // At 80 ms a letter the 32 letters take about two and a half seconds. The guide pauses 20 ms
    // between its own letters, so both write at the same time.
    await outline.page.keyboard.type(line, { delay: 80 })
    await expect.poll(() => outline.served()).toContain("Why not a word processor?")
    // Splitting at separators and braces turns "a{b / c}" into "a", "b", "c" and an empty rest.
    // The line must therefore be a whole item, with no letter lost to a neighbour.
    expect((await outline.served()).split(/ \/ |[{}]/)).toContain(line)
  })

  test("who opens a page of his own while the guide types stays there", async () => {
    const outline = await open("", { isNewUser: true })
    const { page } = outline
    await page.waitForFunction(() => document.querySelector(".page")!.textContent.includes("Welc"))
    // Starts a line below, names it and zooms into it, which makes it the page that the guide has
    // to leave alone.
    await outline.press("Enter 'mine' Alt+ArrowRight")
    // The guide goes on only when the page is free, and by then nobody writes.
    await page.getByRole("button", { name: /^More/ }).click()
    await page.getByText("Settings").click()
    await expect.poll(() => outline.served()).toContain("Why not a word processor?")
    await page.waitForTimeout(3000)
    await page.keyboard.press("Escape")
    // With the dialog closed the guide could move the page, and gets time to do so. Polling for
    // the title would pass at once and prove nothing.
    await page.waitForTimeout(1500)
    expect(await titleOf(page)).toBe("mine")
  })

  test("who reloads the page while the guide types finds all of it", async () => {
    const outline = await open("", { isNewUser: true })
    await outline.page.waitForFunction(() => document.querySelector(".page")!.textContent.includes("Welc"))
    // `beforeunload` ends the pauses between letters, so the text that is left gets written before
    // the page goes.
    await outline.reload()
    expect(await outline.served()).toContain("Why not a word processor?")
  })

  test("who opens the settings keeps them, and the guide waits", async () => {
    const outline = await open("", { isNewUser: true })
    const { page } = outline
    await page.waitForFunction(() => document.querySelector(".page")!.textContent.includes("Welc"))
    await page.getByRole("button", { name: /^More/ }).click()
    await page.getByText("Settings").click()
    await expect.poll(() => outline.served()).toContain("Why not a word processor?")
    // Longer than the guide would take to go on. A false clock would leave out what it waits for already.
    await page.waitForTimeout(1500)
    // Focus still inside the dialog shows that the guide has not pulled the caret into the
    // outline.
    expect(await page.evaluate(() => document.activeElement!.closest("[role=dialog]") !== null)).toBe(true)
    await page.keyboard.press("Escape")
    await expect.poll(() => titleOf(page)).toBe("Welcome to Plorin")
  })

  test("who came by an install link gets that guide instead, in its mode", async () => {
    const outline = await open("", { isNewUser: true, url: "/?keep=1&install=g/pl/browser-project-board#/" })
    await expect.poll(() => titleOf(outline.page)).toBe("Project board")
    expect(await outline.served()).toMatch(/^Project board\{/)
    expect(await outline.served()).not.toContain("Welcome")

    // Three reactions to tell the modes apart: one for "install", one for another mode and one
    // without a condition. The first and the last should run.
    const data = setUp({ ...add("installed"), when: "install" }, { ...add("other"), when: "other" }, add("always"))
    await outline.page.route("**/api/own/", route => route.fulfill({ json: { data } }))
    await outline.page.goto(`${outline.client.address}/?keep=1&install=own`)
    await expect.poll(async () => (await rowsOf(outline.page)).slice(-2)).toEqual(["installed", "always"])
    // The install parameter is used up, so that a reload does not install again, while other
    // parameters stay.
    expect(new URL(outline.page.url()).search).toBe("?keep=1")
  })
})

describe("a guide", () => {
  test("types formats and notes, finds its targets, and stays out of the way of the user's own text", async () => {
    const outline = await open("mine")
    const { page } = outline
    // "a" and "b" are typed letter by letter, and "c" has its own transition and appears at once.
    const typed = [
      { nm: "a <b>bold</b>", no: "note", gid: "a", ch: [{ nm: "b" }, { nm: "c", transition: "instant" as const }] },
    ]
    // Position 0 puts "a" before the user's own item. The later actions find it by its guide id,
    // and "d" should end up below "b".
    await play(
      page,
      setUp(
        { actionType: "injectContent", contentToInject: typed, position: 0 },
        { ...add("d"), target: "a", relativeTarget: [1, -1, 0, 7] } as GuideAction,
        { actionType: "collapse", target: "a", relativeTarget: [0] },
        add("end"),
      ),
    )
    // "end" comes from the last reaction, so the ones before it have run once it shows up.
    await expect.poll(() => outline.served()).toContain("end")
    // In this notation "//" starts the note, braces hold the children and "+" marks a collapsed
    // item, here "b".
    expect(await written(outline)).toBe("a <b>bold</b> // note{+ b{d} / c} / mine / end")

    await outline.set("mine")
    await play(page, setUp({ actionType: "injectContent", contentToInject: [{ nm: "typed" }] }))
    await expect.poll(() => written(outline)).toBe("mine / typed")
    // The five letters were five edits, joined into one step of undo, so a single undo takes the
    // whole item away.
    await outline.press("Control+z")
    expect(await written(outline)).toBe("mine")

    // With 20 ms before each of 300 letters the typing lasts at least six seconds, long enough to
    // click into the middle of it.
    await play(
      page,
      setUp({ actionType: "injectContent", contentToInject: [{ nm: "x".repeat(300), ch: [{ nm: "y" }] }] }),
    )
    await page.click("text=xxx")
    await outline.press("Home '!'")
    // The click completes the text at once, so the "!" has letters around it that the guide does
    // not overwrite, and the child still follows.
    await expect.poll(() => written(outline)).toMatch(/^mine \/ x*!x*\{y\}$/)
  })

  test("leaves the empty line to whoever is in it, where its own text is in a closed list", async () => {
    // One empty line with the caret in it, as a new user would have.
    const outline = await open("|")
    const list = { nm: "list", gid: "list", collapsed: true, ch: [{ nm: "a" }] }
    await play(
      outline.page,
      setUp({ actionType: "injectContent", contentToInject: [list] }, { ...add("b"), target: "list" } as GuideAction),
    )
    await expect.poll(() => outline.served()).toContain("b")
    // The newest item is in a collapsed list and cannot take the caret, so the empty line stays
    // and receives these letters.
    await outline.press("'mine'")
    expect(await outline.served()).toBe("+ list{a / b} / mine")
  })

  test("moves through its steps by buttons and by what the user does", async () => {
    const outline = await open("a|")
    const { page } = outline
    const next: GuideAction = { actionType: "moveToNextStep" }
    // The second step is for another platform and is passed over here, so "Go" leads straight to
    // "Make two".
    await play(page, [
      { headline: "<i>Hello</i>", style: "landing", buttons: ["Go"] },
      { headline: "Touch only", platform: 1 },
      {
        slug: "make",
        description: "Make two",
        triggers: [{ triggerType: "itemsCreated", itemsCreatedCount: 2, reactions: [next] }],
      },
      {
        headline: "Done",
        buttons: ["Again", "End"],
        triggers: [
          {
            triggerType: "buttonClicked",
            buttonName: "Again",
            reactions: [{ actionType: "moveToStepBySlug", slug: "make" }, add("after the move")],
          },
        ],
      },
    ] satisfies Guide)
    const step = page.locator(".guide-step")
    // The tags are looked for as visible text: a headline is shown literally and not as markup.
    await step.getByText("<i>Hello</i>").waitFor()
    // No trigger names this button, so a click on it moves on to the next step.
    await button(page, "Go").click()
    await step.getByText("Make two").waitFor()
    await page.locator(".page .content", { hasText: "a" }).click()
    // Each Enter creates an item, and the two together meet the step's count.
    await outline.press("End Enter 'b' Enter")
    await button(page, "Again").click()
    // The guide's own item counts, too.
    await page.click("text=after the move")
    // One Enter is enough this time, since the guide's item was the first of the two.
    await outline.press("End Enter")
    // This is the last step, so a button without a trigger ends the guide.
    await button(page, "End").click()
    await step.waitFor({ state: "detached" })
  })

  test("that is hostile, broken or missing changes nothing, and one that fails halfway can be undone", async () => {
    const outline = await open("mine")
    const { page } = outline
    // Collects the paths that reach the network, to tell a name refused beforehand from one that
    // the service was asked for.
    const asked: string[] = []
    page.on(
      "request",
      request => /\/api\/|get_settings/.test(request.url()) && asked.push(new URL(request.url()).pathname),
    )
    const failure = page.getByText("This guide could not be loaded.")
    // The message has to be gone before the next attempt, which would otherwise pass on the
    // message of the one before.
    const refused = async (attempt: Promise<unknown>) => {
      await attempt
      await failure.waitFor()
      await page.evaluate(() => (globalThis as any).ioc("messages").hide())
      await failure.waitFor({ state: "hidden" })
    }
    for (const name of ["../get_settings", "g/%2e%2e/x", "Welcome"]) await refused(start(page, name))
    // The two names with path tricks are refused without a request. "Welcome" is well formed but
    // differs in case from the built-in "welcome", so it goes to the service.
    expect(asked).toEqual(["/api/Welcome/"])
    // Each of these follows a valid reaction that adds "first". As that item must not appear
    // either, a guide has to be checked as a whole before any of it runs.
    for (const bad of [
      { actionType: "injectContent", contentToInject: [{ nm: "a", ch: [{ nm: 1 }] }] },
      { actionType: "video-show", videoURL: "javascript:alert(1)" },
      { actionType: "landing-show", buttons: [{ text: "Go", actions: [{ actionType: "pause" }] }] },
      { actionType: "feature-toggle", feature: { codename: "../../ajax_logout" } },
    ]) {
      await refused(play(page, setUp(add("first"), bad as GuideAction)))
    }
    // JSON leaves out a key whose value is undefined, so the answer is an empty object.
    await refused(play(page, undefined))
    expect(await written(outline)).toBe("mine")

    // The second action has a valid form but no video to play, so it fails while the guide runs:
    // "half" is there by then, and "never" is not reached.
    await play(page, setUp(add("half"), { actionType: "video-play" }, add("never")))
    await expect.poll(() => written(outline)).toBe("mine / half")
    await outline.press("Control+z")
    expect(await written(outline)).toBe("mine")
  })
})

describe("the built-in guide", () => {
  // Opened once for all the cases. Each sets the text anew, so none depends on the one before.
  let outline: OutlinePage
  beforeAll(async () => {
    outline = await openOutline()
  })
  // The outline is undefined if opening it failed, and that failure should be the one reported.
  afterAll(() => outline?.close())

  test.each([
    ["chaos", 21, "Home"],
    ["embed", 17, "Home"],
    ["experiment_t816", 18, "Home"],
    ["guide11", 42, "Home"],
    ["guide6", 41, "Home"],
    ["mirrors", 20, "Try out mirrors"],
    ["mobile", 10, "Home"],
    ["online_notepad", 1, "Home"],
    ["shared", 7, "Home"],
    ["specs_empty", 1, "Home"],
    ["t1955", 20, "Home"],
    ["tarn2", 66, "Welcome to Plorin"],
    ["welcome", 533, "Home"],
    ["welcome2", 275, "Home"],
    // With the day's item and its empty line.
    ["dailyNotes", 3, "Daily notes"],
  ])("%s adds its %i items", async (name, count, title) => {
    await outline.set("mine")
    await start(outline.page, name)
    const countServed = async () => {
      await outline.served()
      // Counts the items by their "id" keys in the stored tree, which includes those in collapsed
      // lists that the page does not show.
      return JSON.stringify((await outline.client.data()).projectTreeData).match(/"id":/g)?.length
    }
    // The user's own "mine" is the one more: "chaos" with its 21 items gives 22.
    await expect.poll(countServed).toBe(1 + count)
    await expect.poll(() => titleOf(outline.page)).toBe(title)
  })
})

describe("the tour", () => {
  test("tooltips_1 leads through eleven clicks", async () => {
    const { page } = await open()
    await start(page, "tooltips_1")
    const titles = []
    for (let step = 0; step < 10; step++) {
      await followTooltip(page)
      // The next tooltip shows that the click has taken effect, and only then is the title worth
      // reading.
      await page.waitForSelector("#guideTooltip > span")
      // Cuts a tag off the title and marks a search with "?", so "To do" under a query is noted as
      // "To do?".
      titles.push((await titleOf(page))?.split(" #")[0] + (page.url().includes("?q=") ? "?" : ""))
    }
    expect(titles).toEqual([
      "Home",
      "To do",
      "To do?",
      "To do",
      "Home",
      "Projects",
      "Projects",
      "Learn Plorin",
      "Home",
      "Home",
    ])
    const tip = (await page.locator("#guideTooltip > span").boundingBox())!
    const help = (await page.locator(".help-button").boundingBox())!
    // The distance between the upper left corners: 30 pixels across and 40 down would be 50, and
    // pass.
    expect(Math.hypot(help.x - tip.x, help.y - tip.y)).toBeLessThan(70)
  })

  test("dashboard3 leads to a project of the user's own", async () => {
    const outline = await open()
    const { page } = outline
    await start(page, "dashboard3")
    for (let step = 0; step < 4; step++) await followTooltip(page)
    expect(await followTooltip(page, { clicks: false })).toBe("What are you working on?")
    await page.keyboard.type("Kitchen", { delay: 150 })
    await followTooltip(page)
    await expect.poll(() => titleOf(page)).toBe("Kitchen")
    await followTooltip(page)
    expect(await followTooltip(page, { clicks: false })).toContain("☝️")
  })

  test("presentationExperiment shows a line for each click, also for early ones and at a second start", async () => {
    const outline = await open("mine")
    const { page } = outline
    await start(page, "presentationExperiment")
    // Both clicks come before the guide can have shown the first line, and neither may be lost.
    await button(page, "Next").click({ clickCount: 2 })
    await expect
      .poll(() => rowsOf(page))
      .toEqual(["The button at the lower right shows the next line", "A collapsed item becomes a slide of its own"])
    await button(page, "Next").click({ clickCount: 4 })
    await expect.poll(async () => (await rowsOf(page)).at(-1)).toBe("And what is left is an ordinary outline")
    expect(await rowsOf(page)).toMatchObject({ 0: "A talk, one line at a time", length: 3 })
    // A second start must begin with the title alone, without lines or clicks left from the first.
    await start(page, "presentationExperiment")
    await expect.poll(() => rowsOf(page)).toEqual(["A talk, one line at a time"])
  })

  test("on a phone passes over what only a desktop has, and its buttons are in reach", async () => {
    // `tap` needs a browser context with touch, which the phone's settings have to provide.
    const { page } = await open("mine", { device: phones.iphone })
    await start(page, "dashboard3")
    await page.getByText("Tap here to open this card").waitFor()
    await page.locator(".gid-what-is-plorin > .name > .bullet").tap()
    await page.getByText("Tap here to go back home").waitFor()
    await page.locator(".homeButton").tap()
    await page.getByText("Tap here to start a project").waitFor()

    await start(page, "presentationExperiment")
    await button(page, "Next").tap()
    await expect.poll(() => rowsOf(page)).toHaveLength(2)
  })

  test("videoExperiment asks its question and writes by the video's clock", async () => {
    const outline = await open("mine")
    const { page } = outline
    // Ninety seconds of silence stand in for the film, as the guide needs the clock and not the
    // pictures.
    await page.route("**/demo.webm", route => route.fulfill({ body: silence(90), contentType: "audio/wav" }))
    await start(page, "videoExperiment")
    await button(page, "Let’s try it").waitFor()
    await button(page, "Let’s try it").click()
    await button(page, "Ben").waitFor()
    await button(page, "Ben").click()
    await expect.poll(() => titleOf(page)).toBe("This video can write into your outline")
    const video = page.locator(".guide-video-container video")
    // At triple speed the whole file takes thirty seconds, and the writing has to keep up with it.
    await video.evaluate((element: HTMLVideoElement) => (element.playbackRate = 3))
    await expect.poll(() => written(outline)).toMatch(/^mine \/ It was Ada.*\{This video.*\} \/ That was.*yours$/)
    await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.paused)).toBe(true)
    // The guide has paused the video, so it is started again. At sixteen times the speed even the
    // full ninety seconds would be over in less than six.
    await video.evaluate((element: HTMLVideoElement) => Object.assign(element, { playbackRate: 16 }).play())
    await video.waitFor({ state: "detached" })
  })
})

describe("a page without an account", () => {
  // Adds the globals to the end of the real settings script, so that they win over what it has
  // set.
  const serveGuide = (context: BrowserContext, guide: string) =>
    context.route("**/global-settings.js", async route => {
      const globals = JSON.stringify({ IS_GUIDE_MODE: true, DEMO_MODE: true, GUIDE_ID: guide })
      const body = `${await (await route.fetch()).text()};Object.assign(globalThis, ${globals})`
      await route.fulfill({ body, contentType: "text/javascript" })
    })

  // Makes a visitor who is logged out in a browser that an account has used: the cookies go, and
  // what the browser has stored stays. The email lets a test log in to that account again.
  async function visit(guide: string) {
    const { context, client, page: former } = await open("somebody else's")
    const { email } = (await client.data()).user
    await former.close()
    await context.clearCookies()
    await serveGuide(context, guide)
    const page = await openPage(context, client.address)
    // The changed settings are for this first load. Later navigation gets the real ones, and a
    // handler still at work is waited for.
    await context.unrouteAll({ behavior: "wait" })
    return { page, client, email }
  }

  test("runs its guide, tells its host what the user does, and leaves the browser's own outline alone", async () => {
    const { page, client } = await visit("embed")
    await page.evaluate(() => {
      const heard: string[] = []
      // The host page would define this listener. Here it notes the name of each event it is told.
      Object.assign(globalThis, { heard, PLEventListener: (name: string) => heard.push(name) })
    })
    await page.locator(".project .project", { hasText: "Inbox" }).locator(".bullet").click()
    await expect.poll(() => page.evaluate("heard")).toContain("zoomedIn")
    expect(await page.getByRole("link", { name: "Create Account" }).getAttribute("href")).toBe("/signup/")
    // Back in the ordinary app, the outline must hold the user's own row and nothing of the
    // guide's.
    await page.goto(client.address)
    await expect.poll(() => rowsOf(page)).toEqual(["Home", "somebody else's"])
  })

  test.each(["new", "former"])("that is the notepad takes the visitor's text into the %s account", async account => {
    const { page, client, email } = await visit("online_notepad")
    await page.waitForSelector(".gid-firstBullet .content:focus")
    await page.keyboard.type("keep me")
    await button(page, "Save your notes").click()
    await page.fill("input[name=email]", account === "new" ? "visitor@example.org" : email)
    await page.keyboard.press("Enter")
    await page.fill("input[name=password]:focus", "correct horse")
    // Waiting for the load starts together with the key press, since a load that came before the
    // waiting would be missed.
    await Promise.all([page.waitForEvent("load"), page.keyboard.press("Enter")])
    // In a former account the visitor's text goes before what is there already.
    expect(await client.show()).toContain(account === "new" ? "keep me" : "keep me / somebody else's")
    await expect.poll(() => rowsOf(page)).toContain("keep me")
    // One more edit shows that the outline is connected to the account and goes on saving.
    await page.click("text=keep me")
    await page.keyboard.press("End")
    await page.keyboard.type(", too")
    await expect.poll(() => client.show()).toContain("keep me, too")
  })

  test("that is the notepad keeps each letter for the next visit", async () => {
    const { context, client } = await open()
    // A fresh context has no cookies and no stored outline, so this visitor is unknown to the app.
    const browser = await context.browser()!.newContext()
    onTestFinished(() => browser.close())
    await serveGuide(browser, "online_notepad")
    const page = await openPage(browser, client.address)
    await page.waitForSelector(".gid-firstBullet .content:focus")
    await page.keyboard.type("keep me")
    // Reloads right after the last letter, without a wait for saving. The route stays in place, so
    // the notepad opens again.
    await page.reload()
    await expect.poll(() => rowsOf(page)).toContain("keep me")
  })
})

test("the pages that guides link to name the version", async () => {
  const { page, client } = await open()
  for (const path of ["/download/", "/downloads/"]) {
    await page.goto(client.address + path)
    expect(await page.innerText("p")).toMatch(/^Plorin \d+\.\d+/)
  }
})

/** A sound file: to a video element, a film without pictures. */
function silence(seconds: number): Buffer {
  const rate = 8000
  // A header of 44 bytes, then one byte for each sample. In unsigned 8-bit sound 128 is the
  // middle, and so silence. Ninety seconds make 720,044 bytes.
  const file = Buffer.alloc(44 + rate * seconds, 128)
  // The four dots hold the place of the file's length, which is written below.
  file.write("RIFF....WAVEfmt ")
  file.write("data", 36)
  // Keys are byte offsets, values little-endian numbers of 32 bits. At 20 and 32 two fields of 16
  // bits share one number: 0x1_0001 is PCM with one channel, 0x8_0001 one byte per frame with 8
  // bits per sample. For ninety seconds, offset 4 gets 720,036 and offset 40 gets 720,000.
  const fields = { 4: file.length - 8, 16: 16, 20: 0x1_0001, 24: rate, 28: rate, 32: 0x8_0001, 40: rate * seconds }
  for (const [offset, value] of Object.entries(fields)) file.writeUInt32LE(value, Number(offset))
  return file
}
