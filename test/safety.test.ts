/*
 * Checks what the page lets in and gives out: which outside scripts its content policy admits,
 * which address it names for help, what its requests carry, and what a shared link opens after it
 * was removed, restored or replaced. Tests that depend on an environment variable set it before
 * they open the service, and hand its reset and the closing of servers to `onTestFinished`, which
 * runs even when a test fails. The sharing test plays two people against one another and asks the
 * service, not the page, what the second one has.
 */
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, onTestFinished, test, vi } from "vitest"
import { Devices } from "../src/testing/app/devices"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

async function openDevices() {
  const devices = await Devices.open()
  onTestFinished(() => devices.close())
  return devices
}

/** Another origin on this machine, which notes what it is asked for. */
async function otherOrigin() {
  // The caller gets this very array, so it goes on filling after the function has returned.
  const asked: string[] = []
  const server = createServer(({ url = "" }, response) => {
    asked.push(url)
    // Each path is answered with a working script, so a script that doesn't run was stopped by the
    // page and not by a failed request.
    response.writeHead(200, { "content-type": "text/javascript" }).end("document.title = 'plug-in'")
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, "localhost", resolve))
  onTestFinished(() => void server.close())
  return { asked, address: `http://localhost:${(server.address() as AddressInfo).port}` }
}

test("the page starts within its content policy, which lets only the named outside scripts in", async () => {
  const { asked, address } = await otherOrigin()
  // In a content policy, a path that ends in a slash covers everything below it, so
  // `/mine/plug-in.js` fits and `/other.js` doesn't.
  vi.stubEnv("PLORIN_OUTSIDE_SCRIPTS", `${address}/mine/`)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { page } = await (await openDevices()).add("ann@example.org")
  const blocked: string[] = []
  // The page has already loaded once by now. Function and listener are put in place first and the
  // page is then loaded again, so that violations during the start are noted, too.
  await page.exposeFunction("noteBlocked", (directive: string) => blocked.push(directive))
  await page.addInitScript(
    "addEventListener('securitypolicyviolation', event => noteBlocked(event.effectiveDirective))",
  )
  await page.reload()
  await page.locator(".page .project .project .content").first().click()
  await page.keyboard.type("milk")
  // Starting and typing must break no rule, before the next step breaks four on purpose.
  expect(blocked).toEqual([])

  // The image gives `img-src`, its `onerror` `script-src-attr`, the script element
  // `script-src-elem` and the `fetch` `connect-src`.
  await page.evaluate(address => {
    document.body.insertAdjacentHTML("beforeend", `<img src="${address}/leak" onerror="document.title = 'ran'">`)
    document.body.append(Object.assign(document.createElement("script"), { src: `${address}/other.js` }))
    fetch(`${address}/leak`).catch(() => {})
  }, address)
  // The order in which the browser reports them doesn't matter here, hence the sorting.
  await expect.poll(() => blocked.toSorted()).toEqual(["connect-src", "img-src", "script-src-attr", "script-src-elem"])
  await page.addScriptTag({ url: `${address}/mine/plug-in.js` })
  // The blocked addresses are missing from the list, so those requests never got to the other
  // origin.
  expect(asked).toEqual(["/mine/plug-in.js"])
})

test.each(["", "help@example.org"])("the log-in and error screens name the address for help: '%s'", async address => {
  vi.stubEnv("PLORIN_SUPPORT_EMAIL", address)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { browser, service } = await openDevices()
  const page = await browser.newPage()
  // A function, because it is asked again on the second screen.
  const named = () => page.locator("a[href^='mailto:']").allTextContents()
  await page.goto(service.address)
  await page.getByText("Sign up").first().waitFor()
  expect(await named()).toEqual(address ? [address] : [])

  // The answer holds no usable tree, which makes the page fail at its start and show the error
  // screen.
  await page.route("**/get_initialization_data*", route => route.fulfill({ json: { projectTreeData: {} } }))
  await page.reload()
  await page.getByText("having trouble starting").waitFor()
  expect(await named()).toEqual(address ? [address] : [])
})

test("requests name the time of the build", async () => {
  const { page } = await openOutline("a")
  // The waiting begins before the reload, or the request could be gone by the time one looks for
  // it.
  const [request] = await Promise.all([
    page.waitForRequest(request => "pl_build_date" in request.headers()),
    page.reload(),
  ])
  // The limit is one day in milliseconds. A header that isn't a date gives NaN, which is less than
  // nothing and fails as well.
  expect(Math.abs(Date.now() - Date.parse(request.headers().pl_build_date!))).toBeLessThan(86_400_000)
})

/** Calls a sharing method of the tree for its first item, as one step of undo, and gives the link's address. */
function share({ page }: OutlinePage, method: string, level?: number): Promise<string> {
  // The name of the method is put together in the page: `AddSharedUrl` calls
  // `applyLocalAddSharedUrl`.
  return page.evaluate(
    ([method, level]) => {
      const { item } = document.querySelector<any>(".page .project .project .content").editor
      ;(globalThis as any).ioc("undo").batch.sync(() => item.projectTree[`applyLocal${method}`](item, level))
      // The token is read after the change, so the address is that of the link now in force. Where
      // the link was just removed, the callers ignore it.
      return `${location.origin}/s/list/${item.sharedInfo.getUrlAccessToken()}`
    },
    [method, level] as const,
  )
}

test("a pasted link shows the list until a new link replaces it; undoing 'link off' keeps the link", async () => {
  const [ann, bob] = [await openOutline("list|"), await openOutline("|")]
  await ann.press("Enter Tab 'milk'")
  await share(ann, "Share")
  const link = await share(ann, "AddSharedUrl", 2)
  // The link must have reached the service before Bob pastes it.
  await ann.served()
  await bob.context.grantPermissions(["clipboard-read", "clipboard-write"])
  await bob.page.evaluate(link => navigator.clipboard.writeText(link), link)
  await bob.press("Control+v")
  await bob.page.locator(".page .content", { hasText: /^list$/ }).waitFor()
  // The service counts the list as his only once the placeholder has reached it.
  await bob.served()
  // Ann's changes have to arrive first, otherwise the count would tell of the state before them.
  const listsOfBob = async () => {
    await ann.served()
    return (await bob.client.data()).projectTreeData.auxiliaryProjectTreeInfos.length
  }

  // Offline, the service hears of removal and undo only afterwards. Undo has brought the old token
  // back, so the new level comes with the same address and Bob keeps the list.
  await ann.context.setOffline(true)
  await share(ann, "RemoveSharedUrl")
  await ann.press("Control+z")
  expect(await share(ann, "AddSharedUrl", 1)).toBe(link)
  await ann.context.setOffline(false)
  expect(await listsOfBob()).toBe(1)

  // Without an undo in between, the removal is final: the next link has another address, and Bob's
  // list is gone.
  await share(ann, "RemoveSharedUrl")
  expect(await share(ann, "AddSharedUrl", 1)).not.toBe(link)
  expect(await listsOfBob()).toBe(0)
  // Each call of `share` is one step: the first undo takes back the new link, the second the
  // removal, and the old link works for Bob again.
  await ann.press("Control+z Control+z")
  expect(await listsOfBob()).toBe(1)
  await Promise.all([ann.close(), bob.close()])
})
