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
