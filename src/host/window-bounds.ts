import type { SettingsFile } from "./settings-file"
import type { Bounds, Rect, Shell } from "./shell"

/** The bounds of the last run, fitted to a display that is there. Without usable ones the platform places the window. */
export async function restoreWindowBounds(
  shell: Pick<Shell, "workAreaNear">,
  settings: SettingsFile,
  logError: (error: unknown) => void,
): Promise<Bounds> {
  try {
    const last = settings.get("winBounds")
    if (!last) throw new Error("No window bounds are stored yet")
    const { x, y, width, height } = last
    if (![x, y, width, height].every(Number.isFinite)) throw new Error(`Bad window bounds: ${JSON.stringify(last)}`)
    // The centre decides: a window may reach over the edge of its display.
    return constrainToScreen(last, await shell.workAreaNear(Math.round(x + width / 2), Math.round(y + height / 2)))
  } catch (error) {
    logError(error)
    return { width: 740, height: 800 }
  }
}

/** Moves the window into the work area, then cuts off what is larger than it. */
export function constrainToScreen({ x, y, width, height }: Rect, area: Rect): Rect {
  return {
    x: Math.max(Math.min(x, area.x + area.width - width), area.x),
    y: Math.max(Math.min(y, area.y + area.height - height), area.y),
    width: Math.min(width, area.width),
    height: Math.min(height, area.height),
  }
}
