import { createContext, type ReactNode, useContext } from "react"
import type { ConfigStore } from "./config-store"
import type { ServiceKey, Services } from "./keys"

const ContainerContext = createContext<ServiceContainer | undefined>(undefined)

/** Named singletons, each made by its factory at the first request. */
export class ServiceContainer {
  private readonly resolved = new Map<string, unknown>()
  private readonly resolvers = new Map<string, () => unknown>()

  constructor(private readonly config?: ConfigStore) {}

  /** Inside a component: the container that the nearest `render` above provides. */
  static use(): ServiceContainer | undefined {
    return useContext(ContainerContext)
  }

  maybe<K extends ServiceKey>(key: K): Services[K] | undefined {
    if (this.resolved.has(key)) return this.resolved.get(key) as Services[K]
    const factory = this.resolvers.get(key)
    if (!factory) return undefined
    const instance = factory() as Services[K]
    this.resolved.set(key, instance)
    return instance
  }

  resolve<K extends ServiceKey>(key: K): Services[K] {
    const instance = this.maybe(key)
    if (!instance) throw new Error(`Attempted to resolve '${key}', but such service hasn't been registered`)
    return instance
  }

  resolver<K extends ServiceKey>(key: K, factory: () => Services[K]): void {
    this.resolvers.set(key, factory)
  }

  /** Wraps the factory, not the instance: an instance that was made already stays. */
  override<K extends ServiceKey>(key: K, wrap: (previous?: () => Services[K]) => Services[K]): void {
    const previous = this.resolvers.get(key) as (() => Services[K]) | undefined
    this.resolvers.set(key, () => wrap(previous))
  }

  /** The service that a configuration value names, or the services when the fallback is a list. */
  configured<F>(configKey: string, fallback: F): F extends readonly unknown[] ? any[] : any
  configured(configKey: string, fallback: unknown): unknown {
    const value = this.config?.get(configKey)
    if (!value) return fallback
    if (Array.isArray(fallback)) {
      if (!Array.isArray(value)) throw new ConfiguredNotListError(configKey, value)
      return value.map(key => this.maybe(key as ServiceKey)).filter(Boolean)
    }
    if (Array.isArray(value)) throw new ConfiguredIsListError(configKey, value)
    return this.maybe(value as ServiceKey)
  }

  /** Every service whose key matches, in the order in which the keys were first registered. */
  resolveAll(pattern: string): [key: string, instance: any][] {
    const expression = new RegExp(pattern)
    return [...this.resolvers.keys()]
      .filter(key => expression.test(key))
      .map(key => [key, this.resolve(key as ServiceKey)])
  }

  /** Accepted and ignored: user scripts may still call it. */
  enhancer(_key: string, _fn: unknown): void {}

  reset(): void {
    this.resolved.clear()
    this.resolvers.clear()
  }

  render(children: ReactNode): ReactNode {
    return <ContainerContext.Provider value={this}>{children}</ContainerContext.Provider>
  }
}

class ConfiguredNotListError extends Error {
  constructor(key: string, value: unknown) {
    super(
      `Attempted to resolve a list of services from config '${key}', but value at '${key}' is not a list of keys:\n\n` +
        `${JSON.stringify(value, null, 2)}\n`,
    )
  }
}

class ConfiguredIsListError extends Error {
  constructor(key: string, value: unknown) {
    super(
      `Attempted to resolve a service from config '${key}', but value at '${key}' is a list:\n\n` +
        `${JSON.stringify(value, null, 2)}\n\n` +
        `Did you forget to provide an empty array is fallback value? Example:\n   ioc.configured("config.key", [])\n`,
    )
  }
}
