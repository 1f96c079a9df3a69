import { ioc } from "../../metal/registries"

/** How far the left bar pushes the page to the right, in px. */
export const leftBarOffset = (): number => ioc.maybe("left-bar")?.offset() ?? 0
