let region: HTMLElement | undefined

/**
 * Has a screen reader say a text. Menus move their selection while the focus stays in an editor, so nothing else tells
 * where the selection is.
 */
export function announce(text: string): void {
  if (!region?.isConnected) {
    region = document.createElement("div")
    region.setAttribute("role", "status")
    region.style.cssText = "position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:nowrap"
    document.body.append(region)
  }
  region.textContent = text
}
