import { witness } from "../errors/report"

/** What the page needs of an outside CAPTCHA service. */
export interface CaptchaVendor {
  /** Loads the service's script and settles when it is ready. */
  load(): Promise<void>
  /** Makes an invisible widget that hands its tokens to the callback. */
  render(container: HTMLElement, siteKey: string, onToken: (token: string) => void): CaptchaWidget
  /** The frame that shows a challenge to the user. */
  challengeFrame(): Element | null
}

interface CaptchaWidget {
  reset(): void
  execute(): void
}

interface Handle {
  execute(): Promise<string>
}

const WATCH_INTERVAL = 200

/** Gets tokens that prove a person is there. Only asked when the service's reply demands one. */
export class Captcha {
  private loading: Promise<Handle> | undefined

  constructor(
    readonly siteKey = "",
    private readonly vendor?: CaptchaVendor,
  ) {}

  preload(): void {
    this.load().catch(() => {})
  }

  async token(): Promise<string> {
    try {
      const handle = await this.load()
      CaptchaContainer.i.reposition()
      return await handle.execute()
    } catch (error) {
      console.error((error as Error).message)
      throw error
    }
  }

  private load(): Promise<Handle> {
    // A failed load is forgotten: the next log-in tries again.
    this.loading ??= witness("CAPTCHA loading", () => this.makeHandle()).catch(error => {
      this.loading = undefined
      throw error
    })
    return this.loading
  }

  private async makeHandle(): Promise<Handle> {
    const { vendor } = this
    if (!vendor) throw new Error("No CAPTCHA service is set up")
    await vendor.load()
    let onToken = (_token: string) => {}
    const widget = vendor.render(CaptchaContainer.i.element, this.siteKey, token => onToken(token))
    return {
      execute: () =>
        new Promise((resolve, reject) => {
          let state: "EXECUTED" | "CHALLENGED" | "PASSED" = "EXECUTED"
          onToken = token => {
            state = "PASSED"
            resolve(token)
          }
          const watch = () => {
            if (state === "PASSED") return
            const visible = (vendor.challengeFrame()?.getBoundingClientRect().top ?? 0) > 0
            if (visible) state = "CHALLENGED"
            else if (state === "CHALLENGED") {
              reject(new Error("User refused to proceed with the captcha challenge."))
              return
            }
            setTimeout(watch, WATCH_INTERVAL)
          }
          widget.reset()
          widget.execute()
          setTimeout(watch, WATCH_INTERVAL)
        }),
    }
  }
}

/** The element at the end of the page that hosts the CAPTCHA widget. */
class CaptchaContainer {
  private static instance: CaptchaContainer | undefined
  readonly element = document.createElement("div")

  constructor() {
    document.body.append(this.element)
  }

  static get i(): CaptchaContainer {
    return (CaptchaContainer.instance ??= new CaptchaContainer())
  }

  static reset(): void {
    CaptchaContainer.instance?.element.remove()
    CaptchaContainer.instance = new CaptchaContainer()
  }

  /** The widget shows its challenge relative to this element, so it goes where the user is looking. */
  reposition(): void {
    this.element.style.position = "fixed"
    this.element.style.top = `${window.scrollY}px`
  }
}
