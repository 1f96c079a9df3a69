import type { ItemRecord } from "../model/item-record"

/**
 * Whether something stands in the item itself. Mirrors and the headers above comments and backlinks hold nothing, and as
 * one of them the item would hide it: in a shared list others can write that into any item's metadata.
 */
export const hasOwnContent = (
  { nm, no }: Pick<ItemRecord, "nm" | "no">,
  metadata: { s3File?: unknown } | undefined,
): boolean => Boolean(nm || no || metadata?.s3File)
