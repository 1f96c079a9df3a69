import type { FilesPort } from "../platform/ports"

/** Opens and saves files as a web browser does: by links that nobody sees. */
export class BrowserFiles implements FilesPort {
  async openUrl(coming: Promise<string>): Promise<void> {
    // At once: Safari opens no window later than the press. The desktop app's window opens only where it has an address.
    const opened = window.open("", "_blank")
    if (opened) opened.opener = null
    try {
      const address = await coming
      if (opened) opened.location.replace(address)
      else clickLink(address, link => Object.assign(link, { target: "_blank", rel: "noopener" }))
    } catch (error) {
      opened?.close()
      throw error
    }
  }

  downloadUrl(address: string, name: string): void {
    clickLink(address, link => {
      link.download = name
    })
  }

  saveText(text: string, name: string): void {
    this.downloadUrl(`data:text/plain;charset=utf-8,${encodeURIComponent(text)}`, name)
  }

  download(address: string, name: string, options?: Record<string, unknown>): void {
    if (options) {
      console.warn("'options?: {[p: string]: any}' parameter  is not supported in web browser")
      console.warn("Only mobile platform support extra download options")
      console.warn("See the files port of the mobile platform")
    }
    this.downloadUrl(address, name)
  }

  downloadAttachment(address: string, name: string): void {
    this.downloadUrl(address, name)
  }
}

function clickLink(address: string, fill: (link: HTMLAnchorElement) => void) {
  const link = document.createElement("a")
  link.href = address
  // The page's own handlers of link clicks leave it alone.
  link.className = "js--hostLinkHandlerIgnore"
  link.style.display = "none"
  fill(link)
  document.body.append(link)
  link.click()
  link.remove()
}
