import type { ItemRecord } from "../doc/model/item-record"

type Record = Partial<ItemRecord> & { [key: string]: unknown }

/**
 * Outlines as text, an item a line, so that two can be compared and their difference read. Modification times are left
 * out: a page may know them a little differently than the service.
 */
export function outlineText(roots: { [name: string]: Record }): string {
  const lines: string[] = []
  const write = (record: Record, depth: number) => {
    const { id, nm, ch, lm, lmb, isRoot, isSharedRoot, ...rest } = record
    const details = sorted(rest)
    lines.push(`${"  ".repeat(depth)}${nm ?? ""} (${id?.slice(0, 4)})${details === "{}" ? "" : ` ${details}`}`)
    for (const child of ch ?? []) write(child as unknown as Record, depth + 1)
  }
  for (const name of Object.keys(roots).sort()) {
    lines.push(`${name}:`)
    write(roots[name]!, 1)
  }
  return lines.join("\n")
}

/** What the service holds, in the same form. */
export function outlineOfService({ projectTreeData, rootProjectMetadata }: any): string {
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = projectTreeData
  const roots: { [name: string]: Record } = {
    main: { id: "None", nm: "Home", metadata: rootProjectMetadata, ch: mainProjectTreeInfo.rootProjectChildren },
  }
  for (const info of auxiliaryProjectTreeInfos) {
    roots[info.shareId] = { ...info.rootProject, ch: info.rootProjectChildren }
  }
  return outlineText(roots)
}

/**
 * JSON with sorted keys. Missing, empty and null say the same. From where a row was moved is left out: the service forgets
 * that when the row comes into a list.
 */
function sorted(value: unknown): string {
  return JSON.stringify(value, (_key, inner) => {
    if (typeof inner !== "object" || inner === null || Array.isArray(inner)) return inner === "" ? undefined : inner
    const entries = Object.entries(inner).filter(
      ([key, each]) => key !== "from" && each !== null && each !== "" && !isEmpty(each),
    )
    return Object.fromEntries(entries.sort(([a], [b]) => (a < b ? -1 : 1)))
  })
}

function isEmpty(value: unknown): boolean {
  return typeof value === "object" && value !== null && Object.values(value).every(isEmpty)
}
