/**
 * A sheet of the page that only code writes. Without a page (in tests and tools) the rules go nowhere.
 *
 * Page-wide rules stand in a sheet before the classes, whenever they are put: a component's own look wins over a
 * page-wide rule of the same weight, also after a change of theme has put that rule again.
 */
export class StyleSheet {
  private sheet?: CSSStyleSheet
  /** The text of each rule, by its place in the sheet. */
  private readonly texts: string[] = []

  constructor(private readonly name: "global" | "classes") {}

  append(text: string): void {
    const sheet = (this.sheet ??= this.open())
    if (!sheet) return
    try {
      sheet.insertRule(text, this.texts.length)
    } catch {
      // A selector of another browser engine. It must not take the other rules with it.
      return
    }
    this.texts.push(text)
  }

  /** Puts a rule last. When the sheet holds it already it moves there, so repeated calls don't make the sheet grow. */
  putLast(text: string): void {
    const place = this.texts.lastIndexOf(text)
    if (place >= 0) {
      if (place === this.texts.length - 1) return
      this.sheet!.deleteRule(place)
      this.texts.splice(place, 1)
    }
    this.append(text)
  }

  private open(): CSSStyleSheet | undefined {
    if (typeof document === "undefined") return undefined
    const element = document.createElement("style")
    element.dataset.plorin = this.name
    const classes = document.head.querySelector('style[data-plorin="classes"]')
    document.head.insertBefore(element, this.name === "global" ? classes : null)
    return element.sheet ?? undefined
  }
}
