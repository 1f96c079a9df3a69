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
 * the service end and start again. In the end all outlines must be the service's.
 */
export async function runChaos(seed: number, { steps = 60, note = () => {} }: ChaosOptions = {}): Promise<void> {
  const world = await World.open(seed)
  const random = new SeededRandom(seed)
  try {
    const chaos = new Chaos(world, random, note)
    await chaos.prepare()
    for (let step = 0; step < steps; step++) await chaos.step()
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

  constructor(
    private readonly world: World,
    private readonly random: SeededRandom,
    private readonly note: (line: string) => void,
  ) {}

  async prepare(): Promise<void> {
    const first = await this.world.device("ann")
    first.page.paste("None", 0, JSON.stringify([{ nm: "A", ch: [{ nm: "B" }, { nm: "C" }, { nm: "D" }] }, { nm: "E" }]))
    await this.world.calm()
    for (let count = 1 + this.random.below(2); count > 0; count--) await this.world.device("ann")
  }

  async step(): Promise<void> {
    const { random, world } = this
    const device = random.pick(world.devices)
    if (random.chance(0.12)) await this.trouble(device)
    else if (device.isRunning) this.act(device)
    // Often in one go, sometimes with time for an exchange in between.
    if (random.chance(0.6)) await world.clock.advance(random.below(random.chance(0.3) ? 8_000 : 900))
    for (const { isRunning, page, name } of world.devices) {
      const faults = isRunning && page.faults()
      if (faults) throw new Error(`${name}: ${faults}`)
    }
  }

  private async trouble(device: Device): Promise<void> {
    const { random, world } = this
    const kind = random.pick(["offline", "online", "lossy", "kill", "restart", "service"])
    this.note(`${world.clock.now} ${device.name}: ${kind}`)
    switch (kind) {
      case "offline":
        device.network.isOnline = false
        device.network.cutSockets()
        break
      case "online":
        device.network.isOnline = true
        device.network.lostRequests = device.network.lostReplies = 0
        break
      case "lossy":
        device.network.lostRequests = device.network.lostReplies = 0.4
        break
      case "kill":
        device.kill()
        break
      case "restart":
        await device.restart()
        break
      case "service":
        world.stopService()
        await world.clock.advance(random.below(3_000))
        await world.startService()
    }
  }

  private act(device: Device): void {
    const { random } = this
    const { page } = device
    const items: Listed[] = JSON.parse(page.items())
    const any = () => random.pick(items)?.[0] ?? "missing"
    const anyParent = () => (random.chance(0.2) ? "None" : any())
    const place = random.below(5)
    this.names += 1
    const name = `${device.name.at(-1)}${this.names}`
    const actions: [weight: number, run: () => unknown][] = [
      [6, () => page.create(anyParent(), place, name)],
      [2, () => page.paste(anyParent(), place, JSON.stringify([{ nm: name, ch: [{ nm: `${name}a` }] }, { nm: `${name}b` }]))],
      [5, () => page.rename(any(), name)],
      [1, () => page.note(any(), name)],
      [2, () => page.mark(any(), random.pick(["x", "y"]), JSON.stringify(random.pick([name, null, { deep: name }])))],
      [2, () => page.complete(any())],
      [1, () => page.uncomplete(any())],
      [3, () => page.remove(any())],
      [5, () => page.move(any(), anyParent(), place)],
      [3, () => page.move([...new Set([any(), any(), any()])].join(), anyParent(), place)],
      [3, () => page.undo()],
      [1, () => page.redo()],
    ]
    let choice = random.below(actions.reduce((sum, [weight]) => sum + weight, 0))
    const [, run] = actions.find(([weight]) => (choice -= weight) < 0)!
    let outcome: unknown
    try {
      outcome = run()
    } catch (error) {
      outcome = error
    }
    this.note(`${this.world.clock.now} ${device.name}: ${String(run).slice(6)} → ${outcome} [${name} ${place}]`)
  }

  /** Everything works again: now all must agree. */
  async settle(): Promise<void> {
    const { devices } = this.world
    for (const device of devices) {
      device.network.isOnline = true
      device.network.lostRequests = device.network.lostReplies = 0
      if (!device.isRunning) await device.restart()
    }
    await this.world.calm()
    await this.compare("after the last exchange")
    for (const device of devices) {
      device.network.isOnline = false
      await device.restart()
    }
    await this.compare("after a start without the service")
  }

  private async compare(when: string): Promise<void> {
    const truth = outlineOfService(await this.world.devices[0]!.network.request("/get_initialization_data"))
    for (const device of this.world.devices) {
      const own = outlineText(JSON.parse(device.page.outline()))
      if (own !== truth) throw new Error(`${device.name} differs ${when}\n${difference(truth, own)}`)
    }
  }
}

function difference(truth: string, own: string): string {
  return `service:\n${truth}\n\ndevice:\n${own}`
}
