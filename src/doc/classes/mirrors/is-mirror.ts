import { isVirtualProjectId } from "../../model/virtual-ids"
import type { Item } from "../item"

/**
 * The item, or the record of one to be made, shows another item. An item answers by what its type took from its record,
 * so an original doesn't count as a mirror though its metadata names its mirrors.
 */
export function isMirror(value: Item | { metadata?: any }): boolean {
  if ("identity" in value) return value.identity.mirroringMetadata?.originalId !== undefined
  const { metadata } = value
  return (metadata?.mirror?.originalId ?? metadata?.originalId) !== undefined
}

/** A mirror in its own place, or as it shows inside another one. The other items inside a mirror aren't. */
export function isMirrorRoot({ id, identity }: Item): boolean {
  const mirroring = identity.mirroringMetadata
  return mirroring !== undefined && (!!mirroring.isMirrorRoot || !isVirtualProjectId(id))
}
