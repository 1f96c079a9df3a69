import { randomBytes } from "node:crypto"
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs"
import { join } from "node:path"

/** It lies outside the database: a copy of the database alone doesn't tell what it protects. */
export function secretKey(dataFolder: string): Buffer {
  const path = join(dataFolder, "key")
  if (!existsSync(path)) {
    // Renamed when it is whole: half a key would lock everybody out.
    writeFileSync(`${path}.new`, randomBytes(32), { mode: 0o600, flush: true })
    renameSync(`${path}.new`, path)
  }
  return readFileSync(path)
}
