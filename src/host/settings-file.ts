import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import type { Rect } from "./shell"

interface HostSettings {
  winBounds: Rect
  spellcheck: boolean
  /** The port that served the page last. The page's storage belongs to it. */
  port: number
  /** The ports whose storage holds edits that weren't sent. */
  portsWithEdits: number[]
}

/** The host's own settings, one JSON file. An unreadable file counts as empty. */
export class SettingsFile {
  constructor(private readonly path: string) {}

  get<Key extends keyof HostSettings>(key: Key): HostSettings[Key] | undefined {
    return this.read()[key]
  }

  set<Key extends keyof HostSettings>(key: Key, value: HostSettings[Key]) {
    mkdirSync(dirname(this.path), { recursive: true })
    // Written beside and renamed: a computer that is switched off meanwhile must not leave half a file.
    const draft = `${this.path}.new`
    writeFileSync(draft, JSON.stringify({ ...this.read(), [key]: value }, null, 2))
    renameSync(draft, this.path)
  }

  private read(): Partial<HostSettings> {
    try {
      const settings: unknown = JSON.parse(readFileSync(this.path, "utf8"))
      return settings && typeof settings === "object" ? settings : {}
    } catch {
      return {}
    }
  }
}
