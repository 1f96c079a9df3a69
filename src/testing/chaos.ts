import type { Device } from "./device"
import { outlineOfService, outlineText } from "./outline-text"
import { SeededRandom } from "./random"
import { World } from "./world"

export interface ChaosOptions {
  steps?: number
  /** Writes down what happens. */
  note?: (line: string) => void
}

/**
 * Several devices of one user change the outline at random, over lines that lose requests and replies, while pages and
 * the service end and start again. In the end all outlines must be the service's, and no word may be lost.
 */
export async function runChaos(seed: number, { steps = 60, note = () => {} }: ChaosOptions = {}): Promise<void> {
  const world = await World.open(seed)
  try {
    // Every third run deletes and undoes nothing and leaves each item to one device: there the last word is known.
    const chaos = new Chaos(world, new SeededRandom(seed), note, seed % 3 === 0, seed % 3 === 1)
    await chaos.prepare()
    for (let step = seed % 5 ? 0 : -2 * steps; step < steps; step++) await chaos.step()
    await chaos.settle()
  } catch (error) {
    for (const device of world.devices) note(`--- ${device.name}\n${device.log.slice(-60).join("\n")}`)
    note(`--- service\n${world.serviceLog.slice(-20).join("\n")}`)
    throw error
  } finally {
    await world.close()
  }
}

type Listed = [id: string, parent: string, tree: string, name: string]

class Chaos {
  private names = 0
  private sharedList = ""
  /** The last items moved together, and where the first one was. */
  private moved = { ids: "", from: "None" }
  private readonly hadFullDisk = new Set<Device>()
  /** What must be there in the end, where that is known: item → its name and the device that alone changes it. */
  private readonly expected = new Map<string, { name: string; device: Device }>()

  constructor(
    private readonly world: World,
    private readonly random: SeededRandom,
    private readonly note: (line: string) => void,
    private readonly keepsAll: boolean,
    private readonly isShared: boolean,
  ) {}

  async prepare(): Promise<void> {
    const first = await this.world.device("ann")
    first.page.paste("None", 0, JSON.stringify([{ nm: "A", ch: [{ nm: "B" }, { nm: "C" }, { nm: "D" }] }, { nm: "E" }]))
    await this.world.calm()
    for (let count = 1 + this.random.below(2); count > 0; count--) {
      await this.world.device("ann", this.keepsAll || this.random.chance(0.8))
    }
    if (!this.isShared) return

    const [[list] = ["missing"]] = JSON.parse(first.page.items()) as Listed[]
    const token = first.page.shareByLink(list, 1 + this.random.below(3))
    this.sharedList = list
    await this.world.calm()
    const guest = await this.world.device("bob")
    const { share_id } = await guest.network.request("/get-share-id/", { access_token: token })
    await guest.network.request("/add_shared_subtree", { share_id })
    await this.world.calm()
    if (this.random.chance(0.5)) await this.world.device("bob")
  }

  async step(): Promise<void> {
    const { random, world } = this
    const device = random.pick(world.devices)
    if (random.chance(0.12)) await this.trouble(device)
    else if (device.isRunning) this.act(device)
    // Often in one go, sometimes with time for an exchange in between.
    if (random.chance(0.6)) await world.clock.advance(random.below(random.chance(0.3) ? 8_000 : 900))
    for (const { isRunning, page, name } of world.devices) {
      const faults = isRunning && (page.countItems() > 20_000 ? "too many items" : page.faults())
      if (faults) throw new Error(`${name}: ${faults}`)
    }
    for (const { log, name } of world.devices) {
      const trouble = log.find(line =>
        /^(Type|Reference|Range|Syntax)Error|invalidResult|^BAD|couldn't resolve/.test(line),
      )
      if (trouble) throw new Error(`${name} logged ${trouble}`)
    }
  }

  private async trouble(device: Device): Promise<void> {
    const { random, world } = this
    const kind = random.pick(["offline", "online", "lossy", "disk", "kill", "restart", "cut", "service"])
    this.note(`${world.clock.now} ${device.name}: ${kind}`)
    switch (kind) {
      case "offline":
        device.goOffline()
        break
      case "online":
        device.goOnline()
        break
      case "lossy":
        device.network.lostRequests = device.network.lostReplies = 0.4
        break
      case "disk":
        if (this.keepsAll) break
        device.disk.latency = random.pick([1, 20, 2_000])
        device.disk.isFull = random.chance(0.3)
        if (device.disk.isFull) this.hadFullDisk.add(device)
        break
      case "kill":
        await this.kill(device)
        break
      case "cut": {
        // In the midst of an exchange, when page and service know different things.
        if (this.keepsAll || !device.isRunning) break
        this.act(device)
        const { clock } = world
        await clock.until(() => device.page.isExchanging(), 8_000).catch(() => {})
        await clock.advance(random.below(150))
        device.kill()
        await clock.advance(random.below(10_000))
        await this.start(device)
        break
      }
      case "restart":
        await this.kill(device)
        await this.start(device)
        break
      case "service":
        world.stopService()
        await world.clock.advance(random.below(3_000))
        await world.startService()
    }
  }

  private async kill(device: Device): Promise<void> {
    // What was typed in the last moment may not be on the disk yet.
    if (this.keepsAll) await this.world.clock.advance(2 * device.disk.latency)
    device.kill()
  }

  private async start(device: Device): Promise<void> {
    try {
      await device.start()
    } catch (error) {
      // Without an outline on its disk a page needs the service.
      if (device.hasOutlineOnDisk) throw error
      device.kill()
    }
  }

  private act(device: Device): void {
    const { random, keepsAll } = this
    const { page } = device
    const items: Listed[] = JSON.parse(page.items())
    const any = () => random.pick(items)?.[0] ?? "missing"
    const anyParent = () => (random.chance(0.2) ? "None" : any())
    const own = () =>
      keepsAll ? random.pick(items.filter(([id]) => this.expected.get(id)?.device === device))?.[0] : any()
    const place = random.below(5)
    this.names += 1
    const name = `${device.name.at(-1)}${this.names}`
    const pasted = JSON.stringify([{ nm: name, ch: [{ nm: `${name}a` }] }, { nm: `${name}b` }])
    const value = JSON.stringify(random.pick([name, null, { deep: name }]))

    type Action = [weight: number, name: string, run: () => unknown]
    const changes: Action[] = [
      [6, "create", () => this.expect(page.create(anyParent(), place, name), name, device)],
      [5, "rename", () => this.rename(own(), name, device)],
      [1, "note", () => page.note(any(), name)],
      [2, "mark", () => page.mark(any(), random.pick(["x", "y"]), value)],
      [2, "complete", () => page.complete(any())],
      [1, "uncomplete", () => page.uncomplete(any())],
      [5, "move", () => page.move(any(), anyParent(), place)],
      [3, "move several", () => this.moveSeveral(page, [...new Set([any(), any(), any()])].join(), anyParent(), place)],
      [
        3,
        "move them on",
        () => this.moveSeveral(page, this.moved.ids, random.pick([this.moved.from, anyParent()]), place),
      ],
    ]
    // Copies of copies would soon fill the memory.
    if (items.length < 300) {
      changes.push(
        [2, "paste", () => page.paste(anyParent(), place, pasted)],
        [1.5, "mirror", () => page.mirror(any(), anyParent(), place)],
        [1, "duplicate", () => page.duplicate(any(), anyParent(), place)],
      )
    }
    const losses: Action[] = [
      [3, "remove", () => page.remove(any())],
      [3, "undo", () => page.undo()],
      [1, "redo", () => page.redo()],
    ]
    const shares: Action[] = [
      [1, "level", () => page.shareByLink(this.sharedList, 1 + random.below(3))],
      [0.5, "stop link", () => page.stopLink(this.sharedList)],
      [0.3, "unshare", () => page.unshare(this.sharedList)],
    ]
    const isOwner = device.name.startsWith("ann")
    const actions = keepsAll ? changes : [...changes, ...losses, ...(this.isShared && isOwner ? shares : [])]
    let choice = random.next() * actions.reduce((sum, [weight]) => sum + weight, 0)
    const [, kind, run] = actions.find(([weight]) => (choice -= weight) < 0)!
    let outcome: unknown
    try {
      outcome = run()
    } catch (error) {
      outcome = error
    }
    this.note(`${this.world.clock.now} ${device.name}: ${kind} ${name} at ${place} → ${outcome}`)
  }

  private moveSeveral(page: Device["page"], ids: string, to: string, place: number): boolean {
    const from = (JSON.parse(page.items()) as Listed[]).find(([id]) => ids.startsWith(id))?.[1] ?? "None"
    this.moved = { ids, from }
    return page.move(ids, to, place)
  }

  private expect(id: string, name: string, device: Device): string {
    // What was made inside a mirror lies below the original.
    const stored = id.startsWith("virtual_") ? id.split("_")[1]! : id
    if (this.keepsAll && stored) this.expected.set(stored, { name, device })
    return id
  }

  private rename(id: string | undefined, name: string, device: Device): string | undefined {
    if (!id) return undefined
    device.page.rename(id, name)
    return this.expect(id, name, device)
  }

  /** Everything works again: now all must agree. */
  async settle(): Promise<void> {
    const { devices } = this.world
    for (const device of devices) {
      device.goOnline()
      device.disk.latency = 20
      device.disk.isFull = false
      if (!device.isRunning) await device.restart()
    }
    // Also the disks get what they couldn't take.
    await this.world.clock.advance(12_000)
    await this.world.calm()
    await this.compare("after the last exchange")
    for (const device of devices) {
      if (!device.hasOutlineOnDisk) continue
      device.goOffline()
      await device.restart()
    }
    // On a disk that was full, the outline may be as old as the last one that could be written.
    await this.compare("after a start without the service", device => !this.hadFullDisk.has(device))
    for (const device of devices) device.goOnline()
    await this.world.calm()
    await this.compare("back with the service")
  }

  private async compare(when: string, isDue = (_: Device) => true): Promise<void> {
    const truths: string[] = []
    for (const device of this.world.devices) {
      if (!isDue(device)) continue
      const truth = outlineOfService(await device.network.request("/get_initialization_data"))
      const own = outlineText(JSON.parse(device.page.outline()))
      if (own !== truth) throw new Error(`${device.name} differs ${when}\nservice:\n${truth}\n\ndevice:\n${own}`)
      truths.push(truth)
    }
    const all = truths.join("\n")
    const lost = [...this.expected].filter(([id, { name }]) => !all.includes(`  ${name} (${id.slice(0, 4)})`))
    if (truths.length === this.world.devices.length && lost.length)
      throw new Error(`Lost: ${lost.map(([id, { name }]) => `${name} (${id.slice(0, 4)})`)}\n${all}`)
  }
}
