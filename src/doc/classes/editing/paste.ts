import { ioc } from "../../../metal/registries"
import { clipboard } from "../../../org/ports/clipboard"
import { MessageType } from "../../../org/ports/messages"
import type { Item } from "../item"
import { tellOriginalsOnce } from "../mirrors/attach"
import { isMirror } from "../mirrors/is-mirror"
import type { ProjectItem } from "../project-item"
import { wouldShowToOthers } from "../readers"
import type { Reference } from "../reference"
import type { MirrorItem } from "../types/mirror-item"
import { tellAdded } from "./create"
import { canPasteItems } from "./size-limits"

type Action = { type: "undelete"; item: Item } | { type: "bulk_create"; projectTrees: Item[] }

const COPIED_INSTEAD =
  "<strong>WARNING</strong>: You just pasted deleted (probably cut) item(s) into a place where they can't be moved. " +
  "Instead of moving them to the new location, they were copied (and if they were shared or embedded or mirrored, " +
  "the new copies are not). If you didn't intend this, please undo the paste and the cut."

/** Brings cut items back under the parent where they may go there, and copies all others. */
export function pasteUnder(parent: ProjectItem, references: Reference[], priority: number): boolean {
  const items = references.flatMap(reference => reference.getExistingOrDeletedItem()?.toPastable() ?? [])
  if (!canPasteItems(items)) return false

  const cut = items.filter(({ projectReference }) => !projectReference.isValid())
  tellOriginalsOnce(() => paste(parent.asHeld, items, priority))
  const mirrors: Item[] = []
  for (const { projectReference } of cut) {
    projectReference.getItem()?.forEachItemInSubtree(item => isMirror(item) && mirrors.push(item) > 0)
  }
  for (const mirror of mirrors) {
    const original = mirror.toDestination()
    // It was deleted in the stead of its original, which was cut. Between a shared list and a private place, others would
    // read what is written here, or couldn't.
    if (original.featured("sourceMirror")?.lastCandidate?.id !== mirror.id) continue
    const [from, to] = [original.parentOrThrow, mirror.parentOrThrow]
    if (wouldShowToOthers(original, to) || wouldShowToOthers(to, from)) original.swap(mirror)
  }
  return true
}

function paste(target: Item, items: Item[], priority: number) {
  const pasted: Item[] = []
  let hasUndeleted = false
  let position = priority
  for (const action of planPaste(items, target.projectReference)) {
    if (action.type === "bulk_create") {
      const created = target.createUnder(action.projectTrees, position)
      tellAdded(created)
      for (const item of created) pasted.push(item.toSource())
      position += action.projectTrees.length
    } else if (action.item.projectReference.getDeletedItem()) {
      // Otherwise it is back already, such as a backlink that came back with the item that links.
      target.undeleteUnder(action.item, position, true)
      const messages = ioc.maybe("messages")
      if (messages?.isCurrentMessage(MessageType.Cut)) messages.hideMessage()
      pasted.push(action.item)
      hasUndeleted = true
      position += 1
    }
  }
  // A mirror may have come before its original, which then didn't learn of it.
  if (hasUndeleted && pasted.length > 1) {
    for (const { projectReference } of pasted) {
      projectReference.getItem()?.forEachItemInSubtree(({ identity }) => {
        if ("attachMirrorRootToOriginal" in identity) (identity as MirrorItem).attachMirrorRootToOriginal()
        return identity.mirroringMetadata !== undefined
      })
    }
  }
}

function planPaste(items: Item[], target: Reference): Action[] {
  const plan: Action[] = []
  const seen = new Set<string>()
  const wentAlone = findThoseThatWentAlone()
  for (const item of items) {
    const reference = item.projectReference
    const repeated = seen.has(item.id)
    seen.add(item.id)
    if (repeated) clipboard.setIsCut(false)

    const deleted = !reference.isValid()
    if (deleted && !repeated && wentAlone(item) && reference.isValidMove(target, true)) {
      plan.push({ type: "undelete", item })
      continue
    }
    if (!item.isDuplicable()) continue
    const copy = clipboard.holdsMirrors() ? item.mirrorProjectTree() : item.copyProjectTree()
    const last = plan.at(-1)
    if (last?.type === "bulk_create") last.projectTrees.push(copy)
    else plan.push({ type: "bulk_create", projectTrees: [copy] })
    if (deleted) ioc.maybe("messages")?.showMessage(COPIED_INSTEAD, false, MessageType.CopyUndeletedItems)
  }
  return plan
}

/** What was deleted along with its parent comes back only with it. It still stands among the parent's children. */
function findThoseThatWentAlone(): (item: Item) => boolean {
  // Sets, since thousands of items may have been cut from one list.
  const left = new Map<Item | undefined, Set<string>>()
  return ({ id, pa }) => {
    if (!left.has(pa)) left.set(pa, new Set(pa?.ch.map(child => child.id)))
    return !left.get(pa)!.has(id)
  }
}
