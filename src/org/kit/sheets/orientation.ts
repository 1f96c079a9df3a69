import { useSyncExternalStore } from "react"
import { listen } from "../../platform/listen"

export type Orientation = "portrait" | "landscape"

/** How the screen is held, kept up to date. */
export const useOrientation = (): Orientation => useSyncExternalStore(subscribe, readOrientation)

/** When the screen is turned, the window follows a moment later. */
export const useWindowHeight = (): number => useSyncExternalStore(subscribe, () => window.innerHeight)

function readOrientation(): Orientation {
  const isPortrait =
    screen.orientation?.type?.startsWith("portrait") ?? isUpright(window.orientation) ?? screen.height > screen.width
  return isPortrait ? "portrait" : "landscape"
}

const isUpright = (angle: unknown) => (typeof angle === "number" ? [0, 180].includes(Math.abs(angle)) : undefined)

function subscribe(changed: () => void) {
  const source = screen.orientation
  source?.addEventListener?.("change", changed)
  const stop = listen(window, { orientationchange: changed, resize: changed })
  return () => {
    source?.removeEventListener?.("change", changed)
    stop()
  }
}
