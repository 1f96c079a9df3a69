import { ConfigStore } from "./config-store"
import { HookRegistry } from "./hook-registry"
import { Reactor } from "./reactor"
import { ServiceContainer } from "./service-container"
import { SlotRegistry } from "./slot-registry"

const configStore = new ConfigStore()

/** The page's services by key. Calling it resolves a key. */
export const container = new ServiceContainer(configStore)
export const ioc = callable(container, "resolve")

/** Named chains of steps that features add to. Calling it runs a chain. */
export const hooks = callable(new HookRegistry(), "execute")

/** Named places on the screen. Calling it renders a slot. */
export const uiDecorators = callable(new SlotRegistry(), "render")

/** The configuration. Calling it reads a top-level key. */
export const appConfig = callable(configStore, "get")

/** Notifications that plug-ins listen to. */
export const reactor = new Reactor()

/** A function that runs the target's main operation and carries all its operations. */
function callable<T extends object, M extends keyof T>(target: T, main: M): T & T[M] {
  const members = Object.getOwnPropertyNames(Object.getPrototypeOf(target))
    .filter(name => name !== "constructor")
    .map(name => [name, (target as any)[name].bind(target)])
  return Object.assign((target[main] as (...args: any[]) => any).bind(target), Object.fromEntries(members))
}
