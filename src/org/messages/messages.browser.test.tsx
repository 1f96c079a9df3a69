/*
 * Checks messages in a browser page, from the call that shows them to the text that can be read
 * there. Each test gets a fresh state and fake timers, and each state change renders the page
 * again. Timeouts move only when a test advances them, while CSS transitions run in real time, so
 * some checks poll.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { container, ioc, reactor } from "../../metal/registries"
import { render } from "../../testing/render"
import { AppStateProvider } from "../state/react-bindings"
import { getAppState, initializeAppState, resetAppState, subscribeToAppState, updateState } from "../state/store"
import {
  hideMessage,
  isMessageShowing,
  MessageBanner,
  MessageType,
  NoticeToast,
  showErrorOnce,
  showMessage,
  showMessageComponent,
  startServerMessagePolling,
} from "."
import type { MessageService } from "./message-service"
import messagesProvider from "./provider"
import { safeMarkup } from "./safe-markup"

beforeAll(() => {
  ioc.resolver("storage", () => ({ read: () => null, write: () => {} }) as never)
  messagesProvider.register!(container as never)
})

beforeEach(() => {
  // Only these four are faked; the browser's own clock and animation frames go on.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] })
  initializeAppState({})
  const page = () => (
    <AppStateProvider state={getAppState()}>
      <MessageBanner />
      <NoticeToast />
    </AppStateProvider>
  )
  const { show } = render(page())
  subscribeToAppState(() => show(page()))
})

afterEach(() => {
  // The message goes first: its timeout belongs to the fake timers, and hiding writes to the state
  // that is reset last.
  hideMessage()
  vi.useRealTimers()
  resetAppState()
})

const shown = () => [...document.querySelectorAll(".messageContent")].map(({ textContent }) => textContent)

test("a message hides after five minutes; a new one takes its place and its time", async () => {
  showMessage("first")
  vi.advanceTimersByTime(200_000)
  showMessage("second")
  vi.advanceTimersByTime(200_000)
  expect(shown()).toEqual(["second"])
  // The second message came at 200 s. At 400 s the first one's timeout, due at 300 s, has had no
  // effect; at 500 s the second one's own five minutes end.
  vi.advanceTimersByTime(100_000)
  expect(isMessageShowing()).toBe(false)
  // The state is empty already, but the text stays in the page for the 200 ms of the slide.
  vi.advanceTimersByTime(200)
  await expect.poll(shown).toEqual([])

  showMessage("stays", false, null, -1)
  vi.advanceTimersByTime(10_000_000)
  expect(shown()).toEqual(["stays"])
})

test("an error of one type shows once, also of the type that counts as false", () => {
  // The second round starts with the message of the first still showing; its type differs, so it
  // is replaced.
  for (const type of [MessageType.ConnectionError, MessageType.Undelete]) {
    showErrorOnce("first", type)
    showErrorOnce("second", type)
    expect(shown()).toEqual(["first"])
  }
  // Without a type nothing counts as the same error, so each call replaces the last.
  showErrorOnce("without a type")
  showErrorOnce("again")
  expect(shown()).toEqual(["again"])
})

test("a warning with an action: the action runs and the notice goes", async () => {
  const onAction = vi.fn()
  const warn = () =>
    reactor.fire("messages:notice", "warning", { text: "Broken link.", actionName: "Unlink", onAction })
  warn()
  expect(shown()).toEqual(["Broken link.\u00a0Unlink"])
  const link = document.querySelector<HTMLElement>(".messageContent a")!
  const bubble = link.closest(".messageContent")!.parentElement!
  // The computed transform becomes "none" only when the slide has ended.
  await expect.poll(() => getComputedStyle(bubble).transform).toBe("none")
  link.click()
  // The link is still in the page while the notice slides out, so this click reaches a spent
  // control and must not run the action again.
  link.click()
  expect(onAction).toHaveBeenCalledOnce()
  expect(getAppState().noticeMessageComponent).toBeNull()

  warn()
  // 5,000 ms of showing and 200 ms of sliding.
  vi.advanceTimersByTime(5_200)
  await expect.poll(shown).toEqual([])
})

test("a message that fails to draw leaves, and the next one shows", () => {
  showMessageComponent(null, () => {
    throw new Error("fails on purpose")
  })
  expect(isMessageShowing()).toBe(false)
  showMessage("hello")
  expect(shown()).toEqual(["hello"])
})

test("messages stand beside the docked left bar", () => {
  showMessage("hello")
  // From the content up to the bar, then to the strip.
  const strip = document.querySelector(".messageContent")!.parentElement!.parentElement!
  updateState({ leftBarMode: "alwaysOpen", leftBarWidth: 210 })
  // The strip's `left` has a transition, so its final value can be measured only after that is
  // finished.
  for (const animation of strip.getAnimations()) animation.finish()
  expect(strip.getBoundingClientRect().left).toBe(210)
})

test("asks for announcements after three seconds, then every half hour; a failure shows nothing", async () => {
  // One answer for each request, at 3 s, 30 min, 60 min and 90 min. "News" has no time limit, so
  // it stays until the last answer replaces it.
  const answers = [{ message: "News" }, {}, new Error("offline"), { message: "More news" }]
  const next = vi.spyOn((ioc("messages") as MessageService).api, "next").mockImplementation(async () => {
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer as { message?: string }
  })
  startServerMessagePolling()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(shown()).toEqual(["News"])
  await vi.advanceTimersByTimeAsync(1_797_000)
  expect(next).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(shown()).toEqual(["More news"])
})

// The text inside a dropped `div` survives, that of a `script` doesn't. Only web links get a new
// tab.
test.each([
  ["plain & <b>bold</b><br>next", "plain &amp; <b>bold</b><br>next"],
  ['<a class="undelete btn" href="#">Undo</a>', '<a class="undelete" href="#">Undo</a>'],
  ['<a href="javascript:alert(1)" onclick="alert(1)">x</a>', "<a>x</a>"],
  ['<img src=x onerror="alert(1)"><script>alert(1)</script><div style="position:fixed">y</div>', "y"],
  [
    '<a href="https://plorin.example/">home</a>',
    '<a href="https://plorin.example/" target="_blank" rel="noopener noreferrer">home</a>',
  ],
])("of %s only harmless markup stays", (html, safe) => {
  expect(safeMarkup(html)).toBe(safe)
})
