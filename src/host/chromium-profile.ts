import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Rect } from "./shell"

/** The window's first page. Only an address of this kind opens without the browser's bars. */
export const FIRST_PAGE = "data:text/html,<title>Plorin</title>"

interface Preferences {
  browser?: { app_window_placement?: Record<string, Placement> }
}

interface Placement {
  left: number
  top: number
  right: number
  bottom: number
  maximized: boolean
}

/** Sets the browser's preferences before it starts. */
export function prepareProfile(profile: string) {
  const preferences = read(profile) ?? { download: { prompt_for_download: true }, credentials_enable_service: false }
  const placement = placementIn(preferences as Preferences)
  // A window that opens maximised takes no bounds.
  if (placement) placement.maximized = false
  mkdirSync(dirname(fileOf(profile)), { recursive: true })
  writeFileSync(fileOf(profile), JSON.stringify(preferences))
}

/**
 * Where the window stood, neither minimised nor maximised, when the browser ended. Only the browser knows that: no event
 * tells the page or the protocol of a window that is moved.
 */
export function lastBounds(profile: string): Rect | undefined {
  const placement = placementIn(read(profile) ?? {})
  if (!placement) return undefined
  const { left, top, right, bottom } = placement
  return { x: left, y: top, width: right - left, height: bottom - top }
}

const fileOf = (profile: string) => join(profile, "Default", "Preferences")

function read(profile: string): Preferences | undefined {
  try {
    return JSON.parse(readFileSync(fileOf(profile), "utf8"))
  } catch {
    return undefined
  }
}

/** The browser names a window after the host and the path of its first page. */
const placementIn = ({ browser }: Preferences) => browser?.app_window_placement?.[FIRST_PAGE.replace("data:", "_")]
