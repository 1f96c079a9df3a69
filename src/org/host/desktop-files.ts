import { BrowserFiles } from "./browser-files"
import { hostMessenger } from "./host-bridge"

/** Saves texts through the host, which asks where to. */
export class DesktopFiles extends BrowserFiles {
  override saveText(text: string, name: string): void {
    hostMessenger()?.send("download-string-as-file", text, name)
  }
}
