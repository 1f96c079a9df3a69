import type { ServiceReport } from "../service/main"

/** A running service program. */
export interface ServiceProcess {
  /** What it says about its start. Stays open when it ends without a word. */
  report: Promise<ServiceReport>
  exitCode: Promise<number>
  askToEnd(): void
  kill(): void
}

export interface OwnServiceOptions {
  /** Runs the service's program with these settings on top of the app's own environment. */
  run(env: Record<string, string>): ServiceProcess
  /** The service died and can't be started again. Called once, however often it is tried. */
  onLost(reason: string): void
  /** How long to wait before each new start. */
  pauseMs?: number
  /** How long a service may take to end before it is killed. */
  patienceMs?: number
}

/** The service of the packaged app. One that dies starts again: the page goes on meanwhile and sends what it kept. */
export class OwnService {
  private current?: ServiceProcess
  private stopped = false

  constructor(private readonly options: OwnServiceOptions) {}

  /** Gives the service's address once it answers. Fails with a sentence for the user. */
  async start(port: number, data: string): Promise<string> {
    if (this.stopped) throw new Error("Plorin is ending.")
    const service = this.options.run({ PLORIN_PORT: String(port), PLORIN_DATA: data })
    this.current = service
    const report = await Promise.race([
      service.report,
      service.exitCode.then(code => ({ failure: `Plorin's service ended while it started, with the code ${code}.` })),
    ])
    if ("failure" in report) {
      await this.end(service)
      throw new Error(report.failure)
    }
    // The window keeps the address, also one that the system chose.
    service.exitCode.then(() => this.startAgain(Number(new URL(report.address).port || port), data))
    return report.address
  }

  /** Ends the service for good and waits until it is gone. */
  async stop() {
    this.stopped = true
    if (this.current) await this.end(this.current)
  }

  private async startAgain(port: number, data: string) {
    const { pauseMs = 1_000, onLost } = this.options
    for (let failures = 0; !this.stopped; failures++) {
      await new Promise(resolve => setTimeout(resolve, pauseMs * Math.min(2 ** failures, 30)))
      try {
        await this.start(port, data)
        return
      } catch (error) {
        if (!failures && !this.stopped) onLost((error as Error).message)
      }
    }
  }

  private async end(service: ServiceProcess) {
    const late = setTimeout(() => service.kill(), this.options.patienceMs ?? 10_000)
    service.askToEnd()
    await service.exitCode
    clearTimeout(late)
  }
}
