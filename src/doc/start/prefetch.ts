import { whenTypingPauses } from "../../org/platform/user-acts"
import { whenIdle } from "../../org/util/when-idle"

/** In milliseconds: the start, the first sync and the search index come first. */
const DELAY = 10_000

/**
 * Puts the scripts of the screens that load on demand into the browser's cache, without running them. Else settings,
 * help and export couldn't open for the first time while offline.
 */
export function prefetchScreens(): void {
  const list = document.querySelector<HTMLMetaElement>("meta[name=on-demand-files]")?.content
  if (list) setTimeout(() => fetchInTurn(list.split(" ")), DELAY)
}

async function fetchInTurn(files: string[]) {
  for (const [index, file] of files.entries()) {
    // Between two letters the page is idle too, and the next one would wait for the request.
    await whenTypingPauses()
    await whenIdle()
    try {
      // Only a response that was read to its end is cached.
      await (await fetch(`/${file}`, { priority: "low" })).blob()
    } catch {
      // No "online" event tells when the service itself is back.
      setTimeout(() => fetchInTurn(files.slice(index)), 6 * DELAY)
      return
    }
  }
}
