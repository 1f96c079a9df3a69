import { appConfig, ioc } from "./registries"

/** A feature: what it offers goes in at `register`, what it starts begins at `boot`. */
export interface Provider {
  name?: string
  provide?(): ProviderEntry[]
  register?(app: App): void
  boot?(app: App): unknown
}

export type ProviderEntry = Provider | (new (app: App) => Provider)
/** A feature, or the module that it is the default export of, perhaps still on its way. */
export type Loadable = ProviderEntry | Promise<ProviderEntry | { default: ProviderEntry }>

export interface StartRequest {
  use(list: Loadable[]): Loadable[]
  cnf?(): Promise<Record<string, unknown>>
}

/** The page's one application. It constructs every provider, then registers them all, then boots them all. */
export class App {
  static logger: Pick<Console, "log"> = console
  static _started = false

  // Those of the service container.
  readonly maybe = ioc.maybe
  readonly resolve = ioc.resolve
  readonly resolver = ioc.resolver
  readonly override = ioc.override
  readonly enhancer = ioc.enhancer

  static async start({ use, cnf }: StartRequest): Promise<App> {
    if (App._started) throw new AppAlreadyStartedError()
    App._started = true
    const entries = await App._load(use([]))
    // Constructors may read the configuration, so it stands before the first of them runs.
    if (cnf) appConfig.init(await cnf())
    return new App(entries)
  }

  private static async _load(list: Loadable[]): Promise<ProviderEntry[]> {
    const loaded = await Promise.all(list)
    return loaded.map(entry => (entry as { default?: ProviderEntry } | null)?.default ?? (entry as ProviderEntry))
  }

  private constructor(entries: ProviderEntry[]) {
    this._boot(this._register(this._construct(entries)))
  }

  log(...values: unknown[]): void {
    App.logger.log(...values)
  }

  /** The flat list: a provider's children stand before it, depth first. */
  private _construct(entries: ProviderEntry[]): Provider[] {
    return entries.flatMap(entry => {
      try {
        const provider = typeof entry === "function" ? new entry(this) : entry
        return [...this._construct(provider.provide?.() ?? []), provider]
      } catch (error) {
        this.logFailure("construct", entry, error)
        return []
      }
    })
  }

  private _register(providers: Provider[]): Provider[] {
    return providers.filter(provider => {
      try {
        provider.register?.(this)
        return true
      } catch (error) {
        this.logFailure("register", provider, error)
        return false
      }
    })
  }

  private _boot(providers: Provider[]): void {
    for (const provider of providers) {
      try {
        provider.boot?.(this)
      } catch (error) {
        this.logFailure("boot", provider, error)
      }
    }
  }

  private logFailure(step: string, provider: ProviderEntry, error: unknown): void {
    this.log(`Failed to ${step} provider '${nameOf(provider)}'`)
    this.log(error)
  }
}

function nameOf(provider: ProviderEntry): string {
  // A type has its own name; a record may have one, or a type with a name.
  const type = provider?.constructor?.name
  return provider?.name || (type && type !== "Object" && type !== "Function" ? type : "Anonymous")
}

export class AppAlreadyStartedError extends Error {
  constructor() {
    super(
      "\n\nYou are trying to start an `App` but an `App` has already been started.\n" +
        "It is neither supported nor useful to have two apps working simultaneously.\n",
    )
  }
}
