/*
 * Checks which link clicks leave the desktop window, and how addresses and texts are opened or
 * saved by the browser and by the host. Mocks take the place of the host's two globals and record
 * what reaches them.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { pageGlobals } from "../platform/page-globals"
import { BrowserFiles } from "./browser-files"
import { DesktopFiles } from "./desktop-platform"
import { handleHostLink } from "./host-links"

const openExternal = vi.fn()
const send = vi.fn()

beforeEach(() => {
  // Cases that open nothing read `lastCall` too, and would otherwise find the address of the case
  // before.
  openExternal.mockClear()
  Object.assign(globalThis, { hostShell: { openExternal }, hostMessenger: { send } })
  pageGlobals.PUBLIC_URL = "https://plorin.test"
  // Last of all: no link may take the test page away.
  window.onclick = event => event.preventDefault()
})

// `opened` is the address handed to the host, and `kept` means that the handler left the click to
// the page. Undefined with false is a click that was stopped without opening anything outside, as
// inside `.page` or for a refused address.
test.each([
  { link: '<a href="https://other.org/a?b#c">', opened: "https://other.org/a?b#c", kept: false },
  {
    link: '<a href="/accounts/password_reset?x=1">',
    opened: "https://plorin.test/accounts/password_reset?x=1",
    kept: false,
  },
  { link: '<div class="page"><a href="https://other.org">', opened: undefined, kept: false },
  { link: '<a href="#" class="undelete">', opened: undefined, kept: true },
  { link: '<a href="https://other.org" class="js--hostLinkHandlerIgnore">', opened: undefined, kept: true },
  { link: '<a href="/store/file/abc?sig=1">', opened: undefined, kept: true },
  { link: '<a href="https://other.org/store/file/a">', opened: "https://other.org/store/file/a", kept: false },
  { link: '<a href="/index.html#/a">', opened: "https://plorin.test/#/a", kept: false },
  { link: '<a href="file:///etc/passwd">', opened: undefined, kept: false },
])("a click on $link opens $opened outside", ({ link, opened, kept }) => {
  document.body.innerHTML = link
  // The click lands on a child, so the handler has to look upwards for its link.
  document.querySelector("a")!.innerHTML = "<b>text</b>"
  let isKept: boolean | undefined
  // Runs before `window.onclick` as the event bubbles, so `isKept` shows the handler's decision
  // alone.
  document.onclick = event => {
    handleHostLink(event)
    isKept = !event.defaultPrevented
  }
  document.querySelector("b")!.click()
  document.onclick = null
  expect([openExternal.mock.lastCall?.[0], isKept]).toEqual([opened, kept])
})

test("the window for an address that is still to come opens at once, knows nothing of ours, and closes if none comes", async () => {
  const opened = { opener: window, location: { replace: vi.fn() }, close: vi.fn() }
  const open = vi.spyOn(window, "open").mockReturnValue(opened as unknown as Window)
  const showing = new BrowserFiles().openUrl(Promise.resolve("/store/file/a"))
  // Checked before awaiting `showing`: the window has to be there while the address is still
  // pending.
  expect([open.mock.calls.length, opened.opener]).toEqual([1, null])
  await showing
  expect(opened.location.replace).toHaveBeenCalledExactlyOnceWith("/store/file/a")
  expect(opened.close).not.toHaveBeenCalled()

  await expect(new BrowserFiles().openUrl(Promise.reject(new Error("offline")))).rejects.toThrow("offline")
  expect(opened.close).toHaveBeenCalledOnce()
  open.mockRestore()
})

test("a text is saved by the host, and by a link in a browser", () => {
  new DesktopFiles().saveText("a b", "list.txt")
  expect(send).toHaveBeenCalledWith("download-string-as-file", "a b", "list.txt")
  const links: string[] = []
  // The link is removed again before `saveText` returns, so its attributes are read during the
  // click.
  document.onclick = ({ target }) => {
    const { href, download } = target as HTMLAnchorElement
    links.push(href, download)
  }
  new BrowserFiles().saveText("ä b", "list.txt")
  document.onclick = null
  expect(links).toEqual(["data:text/plain;charset=utf-8,%C3%A4%20b", "list.txt"])
  expect(document.querySelector("a[download]")).toBeNull()
})
