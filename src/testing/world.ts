import { Device } from "./device"
import { TestService } from "./service"
import { VirtualClock } from "./virtual-clock"

/** One service and the devices of its users, on one clock. */
export class World {
  readonly clock = new VirtualClock()
  readonly devices: Device[] = []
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
