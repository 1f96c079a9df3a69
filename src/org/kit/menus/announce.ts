let region: HTMLElement | undefined
let waiting: ReturnType<typeof setTimeout> | undefined

/**
 * Has a screen reader say a text. Menus move their selection while the focus stays in an editor, so nothing else tells
 * where the selection is.
 */
export function announce(text: string): void {
  const element = region?.isConnected ? region : openRegion()
  clearTimeout(waiting)
  // Readers hear changes only in a region that they know already.
  waiting = setTimeout(() => {
    element.textContent = text
  }, 100)
}

function openRegion(): HTMLElement {
  region = document.createElement("div")
  region.setAttribute("role", "status")
  region.style.cssText = "position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:nowrap"
  document.body.append(region)
  return region
}
