import { reportLog } from "../../org/errors/report"

/**
 * Items inside a mirror have no record of their own. Their id names the item they show, the mirror root they are shown
 * under, and the path that leads there: "virtual_<shown id>_<mirror root id>_<path>".
 */
export function makeVirtualProjectId(shownId: string, mirrorRootId: string, path = ""): string {
  return `virtual_${shownId}_${mirrorRootId}${path && `_${path}`}`
}

export function isVirtualProjectId(id: string): boolean {
  return id.includes("virtual_")
}

/** The id of the item shown. A plain id comes back unchanged. */
export function originalIdFromVirtualId(id: string): string {
  if (!isVirtualProjectId(id)) return id
  const original = id.split("_")[1]
  if (!original) reportLog(`no original project id was found for projectId = ${id}`)
  return original ?? ""
}

export function mirrorRootIdFromVirtualId(id: string): string {
  const root = id.split("_")[2]
  if (!root) reportLog(`no mirror root id was found for projectId = ${id}`)
  return root ?? ""
}

/** The path, or "". */
export function suffixFromVirtualId(id: string): string {
  return id.split("_")[3] ?? ""
}

/** Nothing for a plain id. */
export function splitVirtualProjectId(id: string): [shownId: string, mirrorRootId: string, path: string] | [] {
  if (!isVirtualProjectId(id)) return []
  return [originalIdFromVirtualId(id), mirrorRootIdFromVirtualId(id), suffixFromVirtualId(id)]
}

/** What a user pastes to make a mirror of an item. */
export function mirrorUrlPath(id: string): string {
  return `/mirror/${id}`
}
