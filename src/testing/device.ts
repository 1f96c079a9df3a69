import { resolve } from "node:path"
import vm from "node:vm"
import { build } from "vite"
import { DeviceDisk } from "./device-disk"
import { DeviceNetwork, type Reachable } from "./device-network"
import type { DevicePage } from "./device-program"
import { SeededRandom } from "./random"
import type { VirtualClock } from "./virtual-clock"

let script: Promise<vm.Script> | undefined

/** The page without its screen, as one script. */
function loadScript(): Promise<vm.Script> {
  script ??= (async () => {
    const output = await build({
      configFile: false,
      logLevel: "error",
      define: { "process.env.NODE_ENV": '"production"' },
      build: {
        write: false,
        minify: false,
        target: "esnext",
        lib: {
          entry: resolve("src/testing/device-program.ts"),
          formats: ["iife"],
          name: "program",
          fileName: "device",
        },
      },
    })
    const [{ output: chunks }] = output as unknown as [{ output: { code?: string }[] }]
    return new vm.Script(chunks.find(chunk => chunk.code)!.code!, { filename: "device-program.js" })
  })()
  return script
}

/**
 * One device of a user: the page's own model, storage and sync in a realm of their own, on the test's clock, disk and
 * network. Several of them live in one process.
 */
export class Device {
  readonly disk: DeviceDisk
  readonly network: DeviceNetwork
  /** What the running page offers the test. */
  page!: DevicePage
  isRunning = false
  hasFocus = true
  readonly log: string[] = []
  /** Without it the page keeps nothing on the disk, as the second tab of a browser does. */
  worksOffline = true
  private readonly random: SeededRandom
  private runs = 0
  private onlineListeners: (() => void)[] = []

  constructor(
    readonly name: string,
    private readonly clock: VirtualClock,
    world: Reachable,
    seed: number,
  ) {
    this.random = new SeededRandom(seed)
    this.disk = new DeviceDisk(clock, this.random)
    this.network = new DeviceNetwork(clock, this.random, world)
  }

  /** Opens the page and waits until its outline stands. */
  async start(): Promise<void> {
    const run = ++this.runs
    const isAlive = () => this.isRunning && this.runs === run
    this.isRunning = true
    const context = vm.createContext(this.globals(isAlive))
    vm.runInContext(prelude, context)
    ;(await loadScript()).runInContext(context)
    this.page = (context as unknown as { page: DevicePage }).page
    let outcome: "started" | Error | undefined
    this.page.start().then(
      () => (outcome = "started"),
      error => (outcome = error),
    )
    await this.clock.until(() => outcome !== undefined)
    if (outcome !== "started") throw outcome
  }

  /** Ends the page at once, as a crash does: whatever is on its way to the disk is lost. */
  kill(): void {
    this.isRunning = false
    this.network.cutSockets()
  }

  /** Whether the page can start without the service. */
  get hasOutlineOnDisk(): boolean {
    return this.worksOffline && this.disk.stores.get("initializationData")?.has("initializationData") === true
  }

  goOffline(): void {
    this.network.isOnline = false
    this.network.cutSockets()
  }

  /** The line works again, and the browser tells the page so. */
  goOnline(): void {
    this.network.isOnline = true
    this.network.lostRequests = this.network.lostReplies = 0
    if (this.isRunning) for (const listener of this.onlineListeners) listener()
  }

  async restart(): Promise<void> {
    this.kill()
    await this.start()
  }

  private globals(isAlive: () => boolean): object {
    const { clock, random } = this
    const setTimeout = (action: () => void, delay: number) =>
      clock.after(delay, () => {
        // Its answer isn't waited for: it may need later events.
        if (isAlive()) action()
      })
    const setInterval = (action: () => void, delay: number) => {
      const timer = { order: 0 }
      const tick = () => {
        timer.order = clock.after(delay, () => {
          if (!isAlive()) return
          tick()
          action()
        })
      }
      tick()
      return timer
    }
    const note = (...values: unknown[]) => {
      this.log.push(values.map(value => (value as Error)?.stack ?? String(value)).join(" "))
    }
    this.onlineListeners = []
    return {
      addEventListener: (type: string, listener: () => void) => {
        if (type === "online") this.onlineListeners.push(listener)
      },
      ...this.network.connect(isAlive),
      disk: this.disk.connect(isAlive),
      FULL_OFFLINE_ENABLED: this.worksOffline,
      localStorage: tabStorage(),
      setTimeout,
      clearTimeout: (order?: number) => clock.cancel(order),
      setInterval,
      clearInterval: (timer?: { order: number }) => clock.cancel(timer?.order),
      setImmediate: (action: () => void) => setTimeout(action, 0),
      queueMicrotask,
      // Leaving the page isn't played: it goes on as if the user had come back at once.
      location: { origin: "http://localhost", href: "", search: "", hash: "" },
      now: () => clock.now,
      random: () => random.next(),
      performance: { now: () => clock.now },
      crypto: {
        getRandomValues(bytes: Uint8Array) {
          for (let place = 0; place < bytes.length; place++) bytes[place] = random.below(256)
          return bytes
        },
      },
      console: { log: note, debug: note, info: note, warn: note, error: note },
      hasFocus: () => this.hasFocus,
      URL,
      URLSearchParams,
      FormData,
      AbortController,
      TextEncoder,
      TextDecoder,
    }
  }
}

/** What the browser keeps of its own. Nothing that a test needs outlives the page there. */
function tabStorage() {
  const values = new Map<string, string>()
  return {
    get length() {
      return values.size
    },
    key: (place: number) => [...values.keys()][place] ?? null,
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  }
}

/** Gives the realm's own clock and random numbers those of the test. */
const prelude = `{
  const { now, random } = globalThis
  const RealDate = Date
  globalThis.Date = class Date extends RealDate {
    constructor(...parts) {
      if (parts.length) super(...parts)
      else super(now())
    }
    static now() {
      return now()
    }
  }
  Math.random = random
  globalThis.structuredClone = value => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)))
}`
