import { platformFlags } from "./flags"

/** Shows the screen of moving bullets that the page starts with. */
export async function showLoadingScreen(): Promise<void> {
  const screen = loadingScreen()
  if (!screen) return
  screen.style.display = ""
  if (platformFlags.packagedApp && !platformFlags.nativeIOS) await fade(screen, "0", "1")
  screen.style.opacity = ""
}

export async function hideLoadingScreen(): Promise<void> {
  const screen = loadingScreen()
  if (!screen || screen.style.display === "none") return
  if (platformFlags.packagedApp || !platformFlags.nativeIOS) await fade(screen, "1", "0")
  screen.style.display = "none"
  screen.style.opacity = ""
  // The page's first script coloured the body like the user's theme. From here on the theme does so itself.
  document.body.style.background = ""
}

function loadingScreen(): HTMLElement | null {
  return globalThis.document?.getElementById("loadingScreen") ?? null
}

async function fade(element: HTMLElement, from: string, to: string) {
  const duration = platformFlags.mobileLayout ? 400 : 150
  element.style.opacity = from
  element.getBoundingClientRect()
  element.style.transition = `opacity ${duration}ms`
  element.style.opacity = to
  // A timer and no transition event: a window in the background fires none.
  await new Promise(resolve => setTimeout(resolve, duration))
  element.style.transition = ""
}
