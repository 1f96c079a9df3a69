import { isDeepStrictEqual } from "node:util"
import type { ItemRecord, ProjectTreeInfo } from "../doc/model/item-record"
import { shortenLogs } from "../service/sync/shorten-logs"
import { actions, followLink, type Place, type Run, type Turn } from "./chaos-actions"
import { outlineOfService, outlineText } from "./comparable-outline"
import type { Device } from "./device"
import type { ListedItem } from "./device-program"
import { PrivateWords } from "./private-words"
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
    for (const { name, isRunning, page, log } of world.devices) {
      note(`--- ${name}\n${isRunning ? outlineText(JSON.parse(page.outline())) : ""}\n${log.slice(-60).join("\n")}`)
    }
    note(`--- service\n${world.serviceLog.slice(-20).join("\n")}`)
    throw error
  } finally {
    await world.close()
  }
}

/** Items and features catch what their own operations throw, and only log it. */
const faultInLog =
  /^(Type|Reference|Range|Syntax)Error|invalidResult|^BAD|couldn't resolve|^couldn't find appropriate|^A feature failed/

const troubles = [
  ...["offline", "online", "lossy", "disk", "kill", "restart", "cut", "service"],
  ...["logged out", "short logs", "copy", "lost database"],
]
const longerThanLogs = 36 * 86_400_000

class Chaos {
  private names = 0
  private readonly run: Run
  private readonly hadFullDisk = new Set<Device>()
  private privateWords: PrivateWords | undefined

  constructor(
    private readonly world: World,
    private readonly random: SeededRandom,
    private readonly note: (line: string) => void,
    private readonly keepsAll: boolean,
    private readonly isShared: boolean,
  ) {
    this.run = {
      keepsAll,
      expected: new Map(),
      words: new Set(),
      places: new Map(),
      sharedList: "",
      token: "",
      moved: { ids: "", from: "None" },
    }
  }

  async prepare(): Promise<void> {
    await this.openDevices()
    await this.world.copyDatabase()
  }

  private async openDevices(): Promise<void> {
    const first = await this.world.device("ann")
    first.page.paste("None", 0, JSON.stringify([{ nm: "A", ch: [{ nm: "B" }, { nm: "C" }, { nm: "D" }] }, { nm: "E" }]))
    await this.world.calm()
    for (let count = 1 + this.random.below(2); count > 0; count--) {
      await this.world.device("ann", this.keepsAll || this.random.chance(0.8))
    }
    if (!this.isShared) return

    const [[list] = ["missing"]] = JSON.parse(first.page.items()) as ListedItem[]
    this.run.token = first.page.shareByLink(list, 1 + this.random.below(3))
    this.run.sharedList = list
    this.run.owner = first
    await this.world.calm()
    this.watchFollowers(list)
    await followLink(await this.world.device("bob"), this.run.token)
    await this.world.calm()
    if (this.random.chance(0.5)) await this.world.device("bob")
  }

  /** Whatever the service tells them, by any road, must have stood in the list. */
  private watchFollowers(list: string) {
    const { world } = this
    this.privateWords = new PrivateWords(world.devices[0]!.page.userId(), list)
    world.listener = (network, sent, received) => {
      const db = world.openDatabase()
      this.privateWords!.look(db)
      db.close()
      const isFollower = world.devices.find(device => device.network === network)!.name.startsWith("bob")
      if (isFollower) this.privateWords!.check(sent, received)
    }
  }

  async step(): Promise<void> {
    const { random, world } = this
    const device = random.pick(world.devices)
    if (random.chance(0.12)) await this.trouble(device)
    else if (device.isRunning) await this.act(device)
    // Often in one go, sometimes with time for an exchange in between.
    if (random.chance(0.6)) await world.clock.advance(random.below(random.chance(0.3) ? 8_000 : 900))
    this.checkDevices()
  }

  private checkDevices(): void {
    const { world, privateWords } = this
    if (privateWords?.leaks.length)
      throw new Error(`A follower was told what never stood in the list: ${privateWords.leaks}`)
    for (const { isRunning, page, name } of world.devices) {
      const faults = isRunning && (page.countItems() > 20_000 ? "too many items" : page.faults())
      if (faults) throw new Error(`${name}: ${faults}`)
    }
    for (const device of world.devices) {
      const { log, name, network } = device
      // A page that can't write to its disk can't remember what it has sent.
      if (network.pushes.repeated.length && !this.hadFullDisk.has(device)) {
        throw new Error(`${name} had this run twice: ${network.pushes.repeated}`)
      }
      const trouble = log.findIndex(line => faultInLog.test(line))
      if (trouble >= 0) throw new Error(`${name} logged ${log.slice(trouble, trouble + 2).join("\n")}`)
    }
  }

  private async trouble(device: Device): Promise<void> {
    const { random, world } = this
    const kind = random.pick(troubles)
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
        await this.act(device)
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
        break
      case "logged out":
        device.network.cookie = ""
        await world.clock.advance(random.below(9_000))
        await this.logIn([device])
        break
      case "short logs":
        await world.useDatabase(db => shortenLogs(db, world.clock.now + longerThanLogs))
        break
      case "copy":
        if (random.chance(0.5)) world.copyFolder()
        else await world.copyDatabase()
        break
      case "lost database":
        if (this.keepsAll || random.chance(0.6)) break
        for (let times = random.pick([1, 1, 2]); times > 0; times--) {
          await world.restoreCopy()
          await this.logIn(world.devices)
          await world.clock.advance(random.below(5_000))
        }
    }
  }

  private async logIn(devices: readonly Device[]): Promise<void> {
    const { world } = this
    for (const device of devices) await world.logIn(device, device.name.split(" ")[0]!)
    // Requests that left before may still be told to log in.
    await world.clock.advance(200)
    for (const { isRunning, page } of devices) if (isRunning) page.logIn()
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

  private async act(device: Device): Promise<void> {
    const { random, run } = this
    const { page } = device
    const items: ListedItem[] = JSON.parse(page.items())
    const any = () => random.pick(items)?.[0] ?? "missing"
    const anyParent = () => (random.chance(0.2) ? "None" : any())
    const name = `${device.name.at(-1)}${++this.names}word`
    const turn: Turn = { device, page, random, run, items, name, place: random.below(5), any, anyParent }

    const possible = Object.entries(actions).filter(([, action]) => action.when?.(turn) ?? true)
    let choice = random.next() * possible.reduce((sum, [, { weight }]) => sum + weight, 0)
    const [kind, action] = possible.find(([, { weight }]) => (choice -= weight) < 0)!
    const line = `${this.world.clock.now} ${device.name}: ${kind} ${name} at ${turn.place} →`
    try {
      this.note(`${line} ${await action.run(turn)}`)
    } catch (error) {
      this.note(`${line} ${error}`)
      if ((error as Error).name !== "Refusal") throw error
    }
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
    // Else the next start would enter a follower again whom somebody has taken off the participants.
    for (const device of devices) device.page.catchUp()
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
    this.checkDevices()
    for (const device of this.world.devices) {
      if (!isDue(device)) continue
      const data = await device.network.request("/get_initialization_data")
      const truth = outlineOfService(data)
      const own = outlineText(JSON.parse(device.page.outline()))
      if (own !== truth) throw new Error(`${device.name} differs ${when}\nservice:\n${truth}\n\ndevice:\n${own}`)
      const marks = JSON.stringify(Object.entries(data.settings.read_states).sort())
      const ownMarks = device.page.readStates()
      if (ownMarks !== marks) throw new Error(`${device.name} has read ${ownMarks} ${when}, not ${marks}`)
      const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
      const spaces = teamSpacesOf([mainProjectTreeInfo, ...auxiliaryProjectTreeInfos])
      if (!isDeepStrictEqual(JSON.parse(device.page.teamSpaces()), spaces)) {
        throw new Error(
          `${device.name} has the team spaces ${device.page.teamSpaces()} ${when}, not ${JSON.stringify(spaces)}`,
        )
      }
      const stored = recordsById(mainProjectTreeInfo.rootProjectChildren)
      const lists = [...stored].map(([id, { ch = [] }]) => [id, ch] as const)
      for (const [parent, list] of [["None", mainProjectTreeInfo.rootProjectChildren] as const, ...lists]) {
        const misplaced = findMisplaced(parent, list, this.run.places)
        if (misplaced) throw new Error(`${misplaced} ${when}\n${truth}`)
      }
      for (const [id, { name, note }] of this.run.expected) {
        const { nm, no } = stored.get(id) ?? {}
        if (!nm?.includes(name) || (note && !no?.includes(note))) {
          throw new Error(`Lost ${when}: ${name}, ${note} (${id})\n${truth}`)
        }
      }
      const words = new Set([...stored.values()].flatMap(({ nm = "", no = "" }) => `${nm} ${no}`.split(/\W+/)))
      const lost = [...this.run.words].filter(word => !words.has(word))
      if (lost.length) throw new Error(`Lost ${when}: ${lost}\n${truth}`)
    }
  }
}

function teamSpacesOf(trees: ProjectTreeInfo[]): Record<string, boolean> {
  const entries = trees.flatMap(({ sharedData = {} }) => Object.entries(sharedData))
  return Object.fromEntries(
    entries.flatMap(([id, { team_space }]) => (team_space?.is_team_space ? [[id, team_space.is_member]] : [])),
  )
}

/** An item stays below the sibling that it was put below, unless one of them was moved by others or since. */
function findMisplaced(parent: string, siblings: ItemRecord[], places: ReadonlyMap<string, Place>) {
  const order = siblings.map(({ id }) => id)
  for (const { id, nm } of siblings) {
    const place = places.get(id)
    if (!place?.device || !place.above || place.parent !== parent) continue
    const { device, turn, above } = place
    const other = places.get(above)
    const isFixed = !other || other.isNew || (other.device === device && other.turn <= turn)
    if (isFixed && order.indexOf(above) > order.indexOf(id)) {
      return `${device.name} put ${nm} (${id}) below ${above}, but it stands above`
    }
  }
  return undefined
}

function recordsById(records: ItemRecord[], found = new Map<string, ItemRecord>()): Map<string, ItemRecord> {
  for (const record of records) recordsById(record.ch ?? [], found.set(record.id, record))
  return found
}
