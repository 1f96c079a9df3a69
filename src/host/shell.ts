import type { HostMessages } from "./channels"

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** Without x and y the platform places the window. */
export type Bounds = Pick<Rect, "width" | "height"> & Partial<Rect>

export interface MenuEntry {
  type?: "separator"
  role?: string
  label?: string
  accelerator?: string
  /** Gets the page of the window that has the focus. */
  click?: (focused?: WindowPage) => void
  submenu?: MenuEntry[]
}

export interface WindowPage {
  reload(): void
  toggleDevTools(): void
  /**
   * Calls a function of the page by its path from the global scope and gives its result. Waits until the page has
   * loaded; undefined when the page has no such function, goes away meanwhile or isn't ours. The arguments travel as
   * data, never as script text.
   */
  call(path: string, ...data: unknown[]): Promise<unknown>
}

export interface ShellWindow extends WindowPage {
  /** Loads the page, once. The window stays at its origin, and only its top frame sends and gets messages. */
  load(url: string): Promise<void>
  /** Brings the window to the front, also a minimised one. */
  focus(): void
  alwaysOnTop(on: boolean): void
  openDevTools(): void
  post<Channel extends keyof HostMessages>(channel: Channel, ...data: HostMessages[Channel]): void
  onMessage(listener: (channel: string, data: unknown[]) => void): void
  /** Runs once, with the bounds the window had when neither minimised nor maximised. */
  onClosed(listener: (last: Rect) => void): void
}

export interface WindowOptions {
  bounds: Bounds
  spellcheck: boolean
  /** With it the bridge starts the page's half of push messages, which may show notifications of the system. */
  pushSenderId?: string
  /** Runs before a window that the user closes is gone, where the platform lets it wait. */
  beforeClose(): Promise<void>
}

export interface UpdateEvents {
  progress(percent: number): void
  downloaded(version: string): void
  failed(error: Error): void
}

/** What the desktop host needs of the program that shows its window. Adapters hold no logic of their own. */
export interface Shell {
  readonly platform: NodeJS.Platform
  readonly version: string
  /** Where the window keeps its settings and the page's storage. */
  readonly dataFolder: string
  /** Arguments of this launch, without the program's own. */
  readonly args: string[]
  /** Registers the app for a URL scheme. `onUrl` gets what the system hands over and tells whether it took it. */
  claimScheme(scheme: string, onUrl: (url: string) => boolean): void
  ready(): Promise<void>
  /** The part of the nearest display that no task bar covers. */
  workAreaNear(x: number, y: number): Promise<Rect>
  open(options: WindowOptions): Promise<ShellWindow>
  setMenu(menu: MenuEntry[]): void
  /** Asks where to save the text and writes it as UTF-8. A cancelled dialog writes nothing. */
  saveAs(name: string, text: string): Promise<void>
  /** Fails when the system has no program for the address. */
  openExternal(url: string): Promise<void>
  tell(text: string): Promise<void>
  ask(question: string, detail: string, yes: string): Promise<boolean>
  onUpdate(events: UpdateEvents): void
  /** Looks for an update and downloads what it finds. */
  checkForUpdates(): Promise<void>
  quitAndInstall(): void
  /** Ends at once and starts again; closes no window first. */
  relaunch(): void
  /** Closes the window and ends the program. */
  quit(): void
}
