/*
 * Carries a device's traffic to a service held in the same process, on a virtual clock and with
 * seeded chance, so that delays and losses can be played out. A run of the page gets `fetch` and a
 * socket class from `connect`, and both stop delivering once `isAlive` turns false. Cookies, the
 * push ledger and the switches for loss belong to the network and so outlast a run. `request`
 * shares the cookie but goes straight to the service, past delay and loss.
 */
import type { Service } from "../service"
import { PushLedger } from "./push-ledger"
import type { SeededRandom } from "./random"
import type { VirtualClock } from "./virtual-clock"

/** The service as devices reach it; absent while it is down. */
export interface Reachable {
  service: Service | undefined
  /** Hears all that goes over the lines of the devices. */
  listener?: ((network: DeviceNetwork, sent: string, received: string) => void) | undefined
}

interface Reply {
  status: number
  headers: [string, string][]
  text: string
}

type RequestOptions = { method?: string; headers?: Record<string, string>; body?: unknown; signal?: AbortSignal }

/** A device's line to the service, with its cookies. Requests and replies can be lost on it. */
export class DeviceNetwork {
  isOnline = true
  latency = 30
  /**
   * Handed to `chance` for each fetch that `intercept` hasn't already decided.
   */
  lostRequests = 0
  lostReplies = 0
  cookie = ""
  readonly pushes = new PushLedger()
  /** Decides over one request at a time, before chance does. */
  intercept: ((path: string, form: URLSearchParams) => "lose request" | "lose reply" | undefined) | undefined

  constructor(
    private readonly clock: VirtualClock,
    private readonly random: SeededRandom,
    private readonly world: Reachable,
  ) {}

  /** The line as one run of the page has it. */
  connect(isAlive: () => boolean) {
    return {
      fetch: (url: string, options: RequestOptions = {}) => this.fetch(url, options, isAlive),
      WebSocket: this.socketClass(isAlive),
    }
  }

  async request(path: string, form?: Record<string, string>): Promise<any> {
    const reply = await this.ask(path, {
      method: form ? "POST" : "GET",
      headers: { "X-Requested-With": "XMLHttpRequest", "Content-Type": "application/x-www-form-urlencoded" },
      body: form && new URLSearchParams(form).toString(),
    })
    if (reply.status !== 200) throw new Error(`${reply.status} on ${path}: ${reply.text}`)
    return JSON.parse(reply.text)
  }

  /**
   * One trip over the line takes at least 1: with a latency of 30, a draw of 0.5 gives 16.
   */
  private later(action: () => unknown) {
    this.clock.after(1 + this.random.next() * this.latency, action)
  }

  private fetch(url: string, options: RequestOptions, isAlive: () => boolean): Promise<object> {
    const { pathname } = new URL(url, "http://localhost")
    const form = new URLSearchParams(String(options.body ?? ""))
    const verdict = this.intercept?.(pathname, form)
    // Both losses are settled when the call is made. A verdict skips its own draw, which shifts
    // the random numbers that follow.
    const isRequestLost = verdict === "lose request" || this.random.chance(this.lostRequests)
    const isReplyLost = verdict === "lose reply" || this.random.chance(this.lostReplies)
    return new Promise((resolve, reject) => {
      const fail = (name: string) => this.later(() => isAlive() && reject(Object.assign(new Error(name), { name })))
      // An abort rejects at once, without a trip. The request may still reach the service; what
      // comes back later finds the promise settled and changes nothing.
      options.signal?.addEventListener("abort", () =>
        reject(Object.assign(new Error("aborted"), { name: "AbortError" })),
      )
      this.later(async () => {
        // The line is looked at when the request arrives, so going offline during the trip loses
        // it too.
        if (isRequestLost || !this.isOnline || !this.world.service) return fail("TypeError")
        const reply = await this.ask(url, options)
        // Noted before the reply can get lost, because the service has answered this push even if
        // the page never hears of it.
        if (pathname === "/push_and_poll" && reply.status === 200) this.pushes.note(form, JSON.parse(reply.text))
        if (isReplyLost) return fail("TypeError")
        this.later(() => {
          if (!isAlive()) return
          if (this.isOnline) resolve(response(reply))
          else fail("TypeError")
        })
      })
    })
  }

  /**
   * Needs `world.service` to be there: `fetch` checks that first, callers of `request` have to see
   * to it themselves.
   */
  private async ask(url: string, { method, headers, body }: RequestOptions): Promise<Reply> {
    const service = this.world.service!
    const request = new Request(new URL(url, service.address), {
      method,
      headers: { ...headers, cookie: this.cookie, origin: service.address },
      body: body as string | undefined,
    })
    const answer = await service.request(request)
    // Keeps the pair without its attributes: "a=1; Path=/" becomes "a=1". It replaces the whole
    // former cookie.
    const cookie = answer.headers.get("set-cookie")?.split(";")[0]
    if (cookie) this.cookie = cookie
    const text = await answer.text()
    this.world.listener?.(this, `${url} ${body ?? ""}`, text)
    return { status: answer.status, headers: [...answer.headers], text }
  }

  private socketClass(isAlive: () => boolean) {
    const network = this
    return class DeviceSocket {
      readyState = 0
      private readonly listeners = new Map<string, ((event: object) => void)[]>()
      private line: { send(text: string): void; close(): void } | undefined

      constructor(url: string) {
        network.later(() => {
          // A socket closed while still connecting never opens a line.
          if (this.readyState !== 0) return
          const { service } = network.world
          const line =
            network.isOnline && service
              ? service.openSignals(
                  { url, cookie: network.cookie, origin: service.address },
                  {
                    send: text => {
                      network.world.listener?.(network, "", text)
                      // The state is checked on arrival, so a text still under way when the socket
                      // closes is dropped.
                      network.later(() => this.readyState === 1 && this.emit("message", { data: text }))
                    },
                    close: () => this.cut(),
                  },
                )
              : 0
          // A number instead of a line means no connection, be it the service's answer or the 0
          // for an unreachable one. The page then gets "close" without "open".
          if (typeof line === "number") {
            this.cut()
            return
          }
          this.line = line
          this.readyState = 1
          network.sockets.add(this)
          this.emit("open", {})
        })
      }

      addEventListener(type: string, listener: (event: object) => void) {
        this.listeners.set(type, [...(this.listeners.get(type) ?? []), listener])
      }

      send(text: string) {
        this.line?.send(text)
      }

      close() {
        this.cut()
      }

      cut() {
        if (this.readyState === 3) return
        // Set before the line is closed: should that call back into `cut`, the check above ends
        // it, and "close" is emitted once.
        this.readyState = 3
        this.line?.close()
        network.sockets.delete(this)
        this.emit("close", {})
      }

      private emit(type: string, event: object) {
        if (isAlive()) for (const listener of this.listeners.get(type) ?? []) listener(event)
      }
    }
  }

  /**
   * Holds sockets from opening to `cut`; those still connecting aren't in it.
   */
  private readonly sockets = new Set<{ cut(): void }>()

  /** Ends all open sockets, as a lost connection does. */
  cutSockets(): void {
    for (const socket of [...this.sockets]) socket.cut()
  }
}

function response({ status, headers, text }: Reply): object {
  return {
    ok: status >= 200 && status < 300,
    status,
    headers: new Map(headers),
    // The text is already complete, so it can be read repeatedly, also through clones.
    text: async () => text,
    clone: () => response({ status, headers, text }),
  }
}
