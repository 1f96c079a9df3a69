import { reportLog } from "../errors/report"

/**
 * Runs the browser's copy command for a button or menu, and fills the clipboard by `write`. What is selected or has the
 * focus stays so, and doesn't get copied in its place. False when the browser refused.
 */
export function copyToClipboard(write: (event: ClipboardEvent) => void): boolean {
  let isWritten = false
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  // The command does nothing without a selection, unless the page says here that it has something to copy.
  window.addEventListener("beforecopy", event => event.preventDefault(), options)
  window.addEventListener(
    "copy",
    event => {
      event.preventDefault()
      event.stopImmediatePropagation()
      write(event)
      isWritten = true
    },
    options,
  )
  try {
    return document.execCommand("copy") && isWritten
  } catch (error) {
    reportLog(error)
    return false
  } finally {
    listening.abort()
  }
}

export const copyTextToClipboard = (text: string): boolean =>
  copyToClipboard(event => event.clipboardData?.setData("text/plain", text))
