import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"

export interface BoundedFolder {
  path: string
  /** In bytes. */
  largest: number
  /** Whose a file is, by its name. Files without a group were put there by somebody else, and stay. */
  groupOf(name: string): string | undefined
}

const mostFiles = 2000

/**
 * Writes a file into a folder that strangers can fill. Names begin with the time. When the folder is full, the group
 * that takes the most room loses its oldest files, so a flood pushes out only itself.
 */
export function keepFile({ path, largest, groupOf }: BoundedFolder, name: string, text: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 })
  writeFileSync(join(path, name), text, { mode: 0o600, flush: true })

  const groups = new Map<string, { size: number; files: { name: string; size: number }[] }>()
  let total = 0
  const names = readdirSync(path).sort()
  // Files with a later time than this one are from a clock that ran ahead. They count as the oldest.
  const byAge = [...names.filter(other => other > name), ...names.filter(other => other <= name)]
  for (const other of byAge) {
    const key = groupOf(other)
    if (key === undefined) continue
    const size = Math.max(statSync(join(path, other), { throwIfNoEntry: false })?.size ?? 0, largest / mostFiles)
    const group = groups.get(key) ?? { size: 0, files: [] }
    groups.set(key, group)
    if (other !== name) group.files.push({ name: other, size })
    group.size += size
    total += size
  }
  while (total > largest) {
    const [group] = [...groups.values()].filter(({ files }) => files.length).sort((a, b) => b.size - a.size)
    if (!group) return
    const oldest = group.files.shift()!
    rmSync(join(path, oldest.name), { force: true })
    group.size -= oldest.size
    total -= oldest.size
  }
}

/** A time as the start of a file's name. Such names sort by age. */
export const timeInName = (now: number) => new Date(now).toISOString().replaceAll(":", "-").slice(0, -1)
