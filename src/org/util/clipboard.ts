import { reportLog } from "../errors/report"

/** Copies plain text. False when the browser refused; an empty text has nothing to copy and counts as copied. */
export function copyTextToClipboard(text: string): boolean {
  try {
    const area = document.createElement("textarea")
    area.value = text
    area.readOnly = true
    area.style.position = "absolute"
    area.style.left = "-9999px"
    document.body.append(area)
    area.select()
    try {
      return document.execCommand("copy") || text === ""
    } finally {
      area.remove()
    }
  } catch (error) {
    reportLog(error)
    return false
  }
}
