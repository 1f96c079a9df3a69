/** The element at the end of the page that hosts the CAPTCHA widget. */
export class CaptchaContainer {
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
