/*
 * Writes the document title from the target's item, but only where the `location` configuration
 * switches `autotitle` on.
 */
import { appConfig } from "../../../metal/registries"
import type { Reference } from "../../classes/reference"

const LONGEST = 100

declare module "../../../metal/keys" {
  interface Configuration {
    location: { autotitle: { on: boolean; noname: string } }
  }
}

/** Names the window after the zoomed item. */
export function setWindowTitle(target: Reference): void {
  const { on, noname } = appConfig("location")?.autotitle ?? { on: false, noname: "" }
  if (!on) return
  const item = target.getItem()
  const tree = target.getProjectTree()
  // The root of a tree that isn't shared gives an empty name, so the title falls back to `noname`,
  // or to plain "Plorin".
  const name = item?.isMainDocumentRoot ? (tree?.isShared() ? tree.getNameInPlainText() : "") : item?.nameInPlainText
  const short = name && name.length > LONGEST ? `${name.slice(0, LONGEST)}...` : name
  document.title = short ? `${short} - Plorin` : noname || "Plorin"
}
