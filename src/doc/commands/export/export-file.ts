/*
 * Saves exported text as a file through the browser. HTML is first set into a whole document with
 * its styles, line ends are fitted to Windows, and the result is offered under a dated name as a
 * temporary object address.
 */
import { platformFlags } from "../../../org/platform/flags"
import { Platform } from "../../../org/platform/ports"
import { formatDate } from "../../text/kinds/date-text"
import { exportStylesheetText } from "../clipboard/export-styles"

export interface ExportFileType {
  contentType: string
  extension: string
}

/** `title` is the name of the exported item, if there is only one. */
export function downloadExport(data: string, { contentType, extension }: ExportFileType, title?: string): void {
  const text = extension === "html" ? htmlDocument(data) : data
  // A line end that is already \r\n stays as it is.
  const lines = platformFlags.windows ? text.replace(/(?<!\r)\n/g, "\r\n") : text
  const address = URL.createObjectURL(new Blob([lines], { type: `${contentType};charset=utf-8` }))
  Platform.files.downloadUrl(address, fileName(extension, title))
  // Nothing tells when the browser has begun to read it.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

const LONGEST_FILE_NAME = 50

function fileName(extension: string, title = ""): string {
  const prefix = "PL - "
  const suffix = ` - ${formatDate(new Date(), "YYMMDD-HHmmss")}.${extension}`
  const name = title.replace(/[^A-z0-9 ]/g, "").trim() || "Export"
  // Only the title is cut: with ".txt" the prefix takes 5 characters and the suffix 20, which
  // leaves 25 of the 50.
  return prefix + name.slice(0, LONGEST_FILE_NAME - prefix.length - suffix.length) + suffix
}

const htmlDocument = (body: string) => `<!DOCTYPE html>
<html>
  <head>
    <meta charset="utf-8">
    <style>
      ${exportStylesheetText(body)}
    </style>
  </head>
  <body>
    ${body}
  </body>
</html>`
