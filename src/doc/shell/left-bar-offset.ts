import { ioc } from "../../metal/registries"

/** The service "left-bar". */
export interface LeftBarService {
  /** How far the bar pushes the page to the right, in px: nothing while it floats over the page. */
  offset(): number
}

declare module "../../metal/keys" {
  interface Services {
    "left-bar": LeftBarService
  }
}

export const leftBarOffset = (): number => ioc.maybe("left-bar")?.offset() ?? 0
