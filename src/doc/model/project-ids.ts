import { isVirtualProjectId, splitVirtualProjectId } from "./virtual-ids"

/** Stands where an address names an item that no open tree knows. */
export const UNKNOWN_PROJECT_ID = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx"

/** On the page of a link the shared item is the root, "None". The service knows it by its own id. */
export const storedId = ({ id, rootProjectId }: { id: string; rootProjectId?: string }): string => rootProjectId ?? id

const SHORT_LENGTH = 12

/** The short id, which names an item in addresses and in everything a user may type or paste. */
export function truncateProjectId(id: string): string {
  if (!isVirtualProjectId(id)) return id.slice(-SHORT_LENGTH)
  const [shown = "", mirrorRoot = "", path] = splitVirtualProjectId(id)
  // The mirror root comes first here, though it comes second in the full id.
  return `v_${mirrorRoot.slice(-SHORT_LENGTH)}_${shown.slice(-SHORT_LENGTH)}${path && `_${path}`}`
}

export function isTruncatedVirtualProjectId(text: string): boolean {
  return /^v_[\w-]{12}/.test(text)
}

export function isTruncatedProjectId(text: string): boolean {
  return text.length === SHORT_LENGTH || isTruncatedVirtualProjectId(text)
}

export function projectIdMatchesTruncatedProjectId(id: string, shortId: string): boolean {
  return isVirtualProjectId(id) ? truncateProjectId(id) === shortId : id.endsWith(shortId)
}
