import { copyFileSync, cpSync, existsSync, readdirSync, rmSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import type { Db } from "../service/storage/data-folder"
import { copyDatabase } from "../service/storage/database-copies"
import { Device } from "./device"
import type { Reachable } from "./device-network"
import { TestService } from "./service"
import { VirtualClock } from "./virtual-clock"

const databaseFiles = ["plorin.db", "plorin.db-wal", "plorin.db-shm", "plorin.db-state"]

/** One service and the devices of its users, on one clock. */
export class World {
  readonly clock = new VirtualClock()
  readonly devices: Device[] = []
  listener: Reachable["listener"]
  private readonly logIns = new Map<string, string>()
  private test!: TestService
  private isUp = true

  private constructor(private readonly seed: number) {}

  static async open(seed = 1): Promise<World> {
    const world = new World(seed)
    world.test = await TestService.start({ now: () => world.clock.now })
    return world
  }

  get service() {
    return this.isUp ? this.test.service : undefined
  }

  get serviceLog(): readonly string[] {
    return this.test.log
  }

  /** A device of the user, running. */
  async device(user: string, worksOffline = true): Promise<Device> {
    const device = new Device(
      `${user} ${this.devices.length}`,
      this.clock,
      this,
      this.seed * 1000 + this.devices.length,
    )
    this.devices.push(device)
    device.worksOffline = worksOffline
    await this.logIn(device, user)
    await device.start()
    return device
  }

  async logIn(device: Device, user: string): Promise<void> {
    const email = `${user}@example.org`
    if (!this.logIns.has(user)) {
      await device.network.request("/api/auth", { email, allowSignup: "true" })
      this.logIns.set(user, email)
    }
    await device.network.request("/api/auth", { email, password: "correct horse", code: "" })
  }

  /** Ends the service as a crash does; devices find nobody until it is started again. */
  stopService(): void {
    this.isUp = false
    for (const device of this.devices) device.network.cutSockets()
  }

  async startService(): Promise<void> {
    await this.test.restart({ now: () => this.clock.now })
    this.isUp = true
  }

  /** For the service's daily jobs, whose day never comes in a test. */
  async useDatabase(job: (db: Db) => Promise<void>): Promise<void> {
    const db = this.openDatabase()
    await job(db)
    db.close()
  }

  openDatabase(): Db {
    return new Database(join(this.test.folder, "plorin.db"))
  }

  /** Apart from the service's own copies, since it may be making one. */
  async copyDatabase(): Promise<void> {
    const { folder } = this.test
    await this.useDatabase(db => copyDatabase(db, join(folder, "test"), this.clock.now))
    rmSync(join(folder, "whole"), { recursive: true, force: true })
  }

  /** As a user copies the data folder: nothing in it tells that it is a copy. */
  copyFolder(): void {
    const { folder } = this.test
    for (const file of databaseFiles) {
      const copy = join(folder, "whole", file)
      if (existsSync(join(folder, file))) cpSync(join(folder, file), copy)
      else rmSync(copy, { force: true })
    }
  }

  /** Puts the newest copy in the database's place. Whoever has logged in since must do so again. */
  async restoreCopy(): Promise<void> {
    const { folder, service } = this.test
    this.stopService()
    await service.close()
    for (const file of databaseFiles) rmSync(join(folder, file), { force: true })
    if (existsSync(join(folder, "whole"))) cpSync(join(folder, "whole"), folder, { recursive: true })
    else {
      const copies = join(folder, "test", "copies")
      copyFileSync(join(copies, readdirSync(copies).sort().at(-1)!), join(folder, "plorin.db"))
    }
    for (const { network } of this.devices) network.pushes.forget()
    await this.startService()
  }

  /** Lets every device that reaches the service send and hear everything. */
  async calm(): Promise<void> {
    const isCalm = () =>
      this.devices.every(
        ({ isRunning, network, page }) =>
          !isRunning || !network.isOnline || (!page.hasUnsavedData() && !page.isExchanging()),
      )
    await this.clock.until(isCalm)
    // Signals and the exchanges that they bring, also when those fail at first.
    await this.clock.advance(6_000)
    await this.clock.until(isCalm)
  }

  async close(): Promise<void> {
    for (const device of this.devices) device.kill()
    await this.test.close()
  }
}
