import { installBridge } from "./bridge"
import { callByPath } from "./call-by-path"
import { OPEN_EXTERNAL } from "./channels"
import type { DevTools } from "./devtools"
import { startPushReceiver } from "./push-receiver"

const BINDING = "plorinHostBinding"

/** A function that runs in the page, as text. It may use nothing from outside; its arguments travel as data. */
type Work = (...data: any[]) => unknown

/** The page in a Chromium window. Only our own, in the top frame, is heard, spoken to, or let into the window. */
export class ChromiumPage {
  onMessage: (channel: string, data: unknown[]) => void = () => {}
  private origin?: string
  /** The global scope of our page while it is in the window. */
  private context?: { id: number; uniqueId: string }

  /** @param frame the window's top frame, which has the id of its target */
  constructor(
    private readonly tools: DevTools,
    private readonly session: string,
    readonly frame: string,
  ) {
    tools.onEvent((method, params, from) => {
      if (from === session) this.receive(method, params)
    })
  }

  send(method: string, params?: object): Promise<any> {
    return this.tools.send(method, params, this.session)
  }

  async load(url: string, pushSenderId?: string): Promise<void> {
    this.origin = new URL(url).origin
    const bridge = `(${installBridge})(...${JSON.stringify([BINDING, this.origin, OPEN_EXTERNAL])})`
    const push = pushSenderId ? `if (host) (${startPushReceiver})(host, ${JSON.stringify(pushSenderId)})` : ""
    // The browser then keeps what the page has stored, however short of disk it is.
    await this.allow("persistent-storage")
    if (pushSenderId) await this.allow("notifications")
    await this.send("Runtime.addBinding", { name: BINDING })
    await this.send("Page.addScriptToEvaluateOnNewDocument", { source: `{ const host = ${bridge}; ${push} }` })
    await this.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] })
    const { errorText } = await this.send("Page.navigate", { url })
    if (errorText) throw new Error(`The page can't be loaded: ${errorText}`)
  }

  async call(path: string, ...data: unknown[]): Promise<unknown> {
    const { context } = this
    if (!context) return undefined
    const scope = { uniqueContextId: context.uniqueId }
    try {
      await this.runIn(scope, pageLoaded)
      return await this.runIn(scope, callByPath, [path, data])
    } catch (error) {
      if (error instanceof PageError) throw error
      // The page has gone meanwhile.
      return undefined
    }
  }

  /** Runs a function as the user's own doing, and apart from the page's scripts, which could answer in the user's place. */
  async runForUser(work: Work, ...data: unknown[]): Promise<any> {
    const scope = await this.send("Page.createIsolatedWorld", { frameId: this.frame, worldName: "Plorin" })
    return this.runIn({ ...scope, userGesture: true }, work, data)
  }

  private allow(name: string): Promise<unknown> {
    const permission = { origin: this.origin, permission: { name }, setting: "granted" }
    return this.tools.send("Browser.setPermission", permission)
  }

  private async runIn(scope: object, work: Work, data: unknown[] = []) {
    const { result, exceptionDetails } = await this.send("Runtime.callFunctionOn", {
      ...scope,
      functionDeclaration: work.toString(),
      arguments: data.map(value => ({ value })),
      awaitPromise: true,
      returnByValue: true,
    })
    if (!exceptionDetails) return result.value
    throw new PageError((exceptionDetails.exception?.description ?? exceptionDetails.text).split("\n")[0])
  }

  private receive(method: string, params: any) {
    switch (method) {
      case "Runtime.executionContextCreated": {
        const { origin, auxData } = params.context
        if (auxData?.isDefault && auxData.frameId === this.frame) {
          this.context = origin === this.origin ? params.context : undefined
        }
        break
      }
      case "Runtime.bindingCalled":
        if (params.name === BINDING && params.executionContextId === this.context?.id) {
          const [channel, ...data] = JSON.parse(params.payload)
          this.onMessage(channel, data)
        }
        break
      case "Fetch.requestPaused": {
        // The window has no address bar to give a foreign page away, and no button that leads back.
        const leaves = params.frameId === this.frame && new URL(params.request.url).origin !== this.origin
        const { requestId } = params
        const answered = leaves
          ? this.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
          : this.send("Fetch.continueRequest", { requestId })
        answered.catch(() => {})
        break
      }
      case "Page.domContentEventFired":
        // The mouse's back button and Alt+Left would lead to the empty page that the window was opened with.
        if (this.context) this.send("Page.resetNavigationHistory").catch(() => {})
    }
  }
}

/** A function has thrown in the page. */
class PageError extends Error {}

async function pageLoaded() {
  if (document.readyState !== "complete") await new Promise(done => addEventListener("load", done, { once: true }))
}
