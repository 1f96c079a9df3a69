import { hooks } from "../../../metal/registries"
import { guides } from "../../../org/ports/guides"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"
import { getParent, getPreviousSibling, type Row } from "../rows"
import { groupSiblings } from "./group-siblings"
import { keepCaret } from "./keep-caret"
import { type MoveInfo, moveProjectElements } from "./move-items"

declare module "../../../metal/keys" {
  interface HookValues {
    "move:indent-outdent": Record<string, never>
  }
}

/** Under the row above, after all its children. */
export function getMoveInfoForIndent(row: Row): MoveInfo | undefined {
  const previous = row.classList.contains("selected") ? null : getPreviousSibling(row)
  if (!previous) return undefined
  const parent = getProjectReferenceFromDomProject(previous)
  return valid(row, { newParent: previous, newPriority: parent.getItem()?.children.length ?? 0 })
}

/** Right after the parent, whose later children stay where they are. */
export function getMoveInfoForOutdent(row: Row): MoveInfo | undefined {
  const parent = row.classList.contains("selected") ? null : getParent(row)
  if (!parent || parent.classList.contains("mainTreeRoot") || parent.classList.contains("selected")) return undefined
  const grandparent = getParent(parent)
  if (!grandparent) return undefined
  const priority = getProjectReferenceFromDomProject(parent).getPriority() ?? 0
  return valid(row, { newParent: grandparent, newPriority: priority + 1 })
}

/** Moves rows one level in or out. True when every one of them moved. */
export function indentOrOutdent(rows: Row[], direction: "indent" | "outdent", keepCaretOff = false): boolean {
  hooks("move:indent-outdent", {}, undefined)
  const moveInfo = direction === "indent" ? getMoveInfoForIndent : getMoveInfoForOutdent
  const restoreCaret = keepCaretOff ? undefined : keepCaret(rows[0])
  let complete = rows.length > 0
  let firstMoved: Reference | undefined
  let own = false
  try {
    // From the last group on, so that no move changes the places of those that still wait.
    for (const group of groupSiblings(rows).reverse()) {
      const info = moveInfo(group[0]!)
      const movable = info ? group.filter(row => valid(row, info)) : []
      if (movable.length < group.length) complete = false
      if (!info || !movable.length) continue
      if (!own && !isInOperationBatch()) {
        startOperationBatch()
        own = true
      }
      const parent = getProjectReferenceFromDomProject(info.newParent)
      if (direction === "indent" && !parent.isExpanded()) parent.setExpanded(true)
      const [moved] = moveProjectElements(movable, info.newParent, info.newPriority)
      firstMoved ??= moved
    }
    if (firstMoved) restoreCaret?.(firstMoved)
  } finally {
    if (own) finishOperationBatch()
  }
  if (complete) guides.fireTrackerEvent(direction)
  return complete
}

function valid(row: Row, info: MoveInfo): MoveInfo | undefined {
  const target = getProjectReferenceFromDomProject(info.newParent)
  return getProjectReferenceFromDomProject(row).isValidMove(target) ? info : undefined
}
