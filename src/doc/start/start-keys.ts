import type { InitialTags } from "../../org/ports/tagging"
import type { AppState } from "../../org/state/app-state"
import type { Item } from "../classes/item"
import type { InitializationData } from "../model/initialization-data"

/** The start visits every item of the main tree with this. */
export interface PostInitVisit {
  item: Item
  initialTags: InitialTags
  /** 1 for the root. */
  level: number
}

declare module "../../metal/keys" {
  interface Services {
    /** Whether "app:init" has run; for code that may run before. */
    "app:is-initialized": () => boolean
    /** Slides for a new user. `onFinish` runs when the dialog goes away, for whatever reason. */
    intro: { show(onFinish: () => void): void; hide(): void }
  }

  interface HookValues {
    "item:post-init": PostInitVisit
    /** The same item after all its children. */
    "item:post-init:backtrack": PostInitVisit
    "app:trees-created": { data: InitializationData }
    /** The trees, the state and the location stand. */
    "app:init": { data: InitializationData }
    /** A step that keeps work of its own answers true, and the page asks before it closes. */
    "app:has-unsaved-data": undefined
  }
  interface HookAnswers {
    "app:has-unsaved-data": boolean
  }

  interface ReactorEvents {
    "App/init": { data: InitializationData }
    "App/start": Record<string, never>
    "Globals/init": Record<string, never>
    "URL/open": { url: string }
    /** The first visit of a new user. */
    "User/welcome": Record<string, never>
    "State/init": { state: AppState }
  }
}
