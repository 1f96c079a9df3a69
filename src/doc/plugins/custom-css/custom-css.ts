import { makeAutoObservable, makeObservable, observableRef, runInAction } from "mobx"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { pageGlobals } from "../../../org/platform/page-globals"
import { isLoggedIn } from "../../../org/user/user-readers"

export interface StoredSheet {
  _id: string
  text: string
}

/** Keeps the page's style elements the same as the user's stored sheets. */
export class CustomCssManager {
  all: CustomCss[] = []
  private readonly mirror = new LocalMirror("custom-css:watched", isSheetList)

  constructor() {
    makeObservable(this, { all: observableRef })
  }

  arm(): void {
    if (!isOwnDocument()) return
    const apply = this.mirror.flex(sheets => this.apply(sheets))
    ioc("custom-css:css-storage").watch({}, apply).catch(reportLog)
  }

  /** Takes the sheets off the page until they are injected again. */
  ejectAll(): void {
    for (const style of document.querySelectorAll("style[data-custom-css]")) CustomCss.fromStyle(style).eject()
  }

  private apply(sheets: StoredSheet[]) {
    this.ejectAll()
    runInAction(() => {
      this.all = sheets.map(CustomCss.fromObj)
    })
    for (const sheet of this.all) sheet.inject()
  }
}

/** One style sheet of the user. */
export class CustomCss {
  text: EditableText
  readonly persisting = new Follower()

  private constructor(
    readonly _id: string,
    text: string,
  ) {
    this.text = new EditableText(text)
    makeObservable(this, { text: observableRef })
  }

  static empty(id: string): CustomCss {
    return new CustomCss(id, "")
  }

  static fromObj({ _id, text }: StoredSheet): CustomCss {
    return new CustomCss(_id, text)
  }

  static fromStyle(style: Element): CustomCss {
    return new CustomCss(style.getAttribute("data-custom-css") ?? "", style.textContent)
  }

  /** A failure shows in `persisting`, and the edited text stays. */
  async persist(text = this.text.current): Promise<void> {
    await this.persisting.follow(async () => {
      await ioc("custom-css:css-storage").put({ _id: this._id, text })
      runInAction(() => {
        this.text = new EditableText(text)
      })
    })
  }

  inject(): void {
    const style = this.element ?? document.head.appendChild(document.createElement("style"))
    style.setAttribute("data-custom-css", this._id)
    style.textContent = this.text.current
  }

  eject(): void {
    this.element?.remove()
  }

  private get element(): Element | null {
    return document.querySelector(`style[data-custom-css="${CSS.escape(this._id)}"]`)
  }
}

/** The list of sheets in the user's synced storage. */
export class CustomCssStorage {
  private readonly watchers: ((sheets: StoredSheet[]) => void)[] = []

  /** Fails when the list can't be read: writing it would lose the user's other sheets. */
  async put(sheet: StoredSheet): Promise<void> {
    if (!isOwnDocument()) throw new Error("Style sheets can only be saved from your own outline.")
    const sheets = await this.load()
    const stored = sheets.find(({ _id }) => _id === sheet._id)
    if (stored) Object.assign(stored, sheet)
    else sheets.push(sheet)
    await ioc("user").storage.sync.set({ customCss: { all: sheets } })
    await this.notify()
  }

  async watch(_options: object, watcher: (sheets: StoredSheet[]) => void): Promise<void> {
    this.watchers.push(watcher)
    await this.notify()
  }

  private async notify() {
    const sheets = await this.load()
    for (const watcher of this.watchers) watcher(sheets)
  }

  private async load(): Promise<StoredSheet[]> {
    const { customCss } = await ioc("user").storage.sync.get(["customCss"])
    const sheets = (customCss as { all?: unknown } | null | undefined)?.all
    return isSheetList(sheets) ? sheets : []
  }
}

/** On the page of a link the main root is somebody else's item, and so are the sheets in it. */
const isOwnDocument = () => isLoggedIn() && !pageGlobals.PROJECT_TREE_DATA_URL_PARAMS?.share_id

const isSheetList = (value: unknown): value is StoredSheet[] =>
  Array.isArray(value) && value.every(sheet => typeof sheet?._id === "string" && typeof sheet.text === "string")

/** A stored text and what the user makes of it. An empty edit counts as none. */
class EditableText {
  edited = ""

  constructor(readonly stored: string) {
    makeAutoObservable(this)
  }

  get current(): string {
    return this.edited || this.stored
  }

  get changed(): boolean {
    return this.current !== this.stored
  }

  get same(): boolean {
    return !this.changed
  }

  update(text: string): void {
    this.edited = text
  }
}

type Status = { name: "INITIAL" | "RUNNING" | "FINISHED" } | { name: "FAILED"; error: string }

/** Tells how a task is getting on. */
class Follower {
  status: Status = { name: "INITIAL" }

  constructor() {
    makeObservable(this, { status: observableRef })
  }

  async follow<T>(task: () => Promise<T>): Promise<T | undefined> {
    this.report({ name: "RUNNING" })
    try {
      const result = await task()
      this.report({ name: "FINISHED" })
      return result
    } catch (error) {
      this.report({ name: "FAILED", error: (error as Error).message })
      return undefined
    }
  }

  private report(status: Status) {
    runInAction(() => {
      this.status = status
    })
  }
}

/** This machine's copy of a value that takes a while to arrive. */
class LocalMirror<T> {
  constructor(
    private readonly key: string,
    private readonly isValid: (value: unknown) => value is T,
  ) {}

  /** Calls back with the stored copy at once. What it answers does so with a newer value, and stores it. */
  flex(callback: (value: T) => void): (value: T) => void {
    const copy = this.read()
    if (this.isValid(copy)) callback(copy)
    return value => {
      ioc("storage").write(this.key, JSON.stringify(value))
      callback(value)
    }
  }

  private read(): unknown {
    try {
      return JSON.parse(ioc("storage").read(this.key) ?? "null")
    } catch {
      return undefined
    }
  }
}
