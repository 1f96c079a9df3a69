import { isRecord } from "../../org/util/is-record"
import type { MetadataPatch } from "../model/metadata-patch"

type Values = Record<string, unknown>

/**
 * An item's metadata after the patches, as it is stored; the given object stays as it is.
 *
 * It never fails. Patches may come from an outline that looked different: someone else may have removed what they
 * change. So records that are missing are made on the way, and what is gone needs no removal.
 */
export function patched(metadata: object, patches: readonly MetadataPatch[]): Values {
  let values: Values = { ...metadata }
  const copies = new Set<unknown>()
  for (const { op, path, value } of patches) {
    if (path.some(key => unsafeKeys.has(String(key)))) continue
    const removes = op === "remove" || value === undefined
    if (!path.length) {
      if (isRecord(value)) values = { ...value }
    } else if (!removes || reaches(values, path)) {
      change(values, path, removes, value, copies)
    }
  }
  return withOlderMirrorKeys(values)
}

const unsafeKeys = new Set(["__proto__", "constructor", "prototype"])

function reaches(values: Values, path: (string | number)[]): boolean {
  let value: unknown = values
  for (const key of path) {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, key)) return false
    value = (value as Values)[key]
  }
  return true
}

/** Copies the records on its way: other versions of the metadata share them. Each only once, however many patches. */
function change(values: Values, path: (string | number)[], removes: boolean, value: unknown, copies: Set<unknown>) {
  let holder: Values | unknown[] = values
  for (const key of path.slice(0, -1)) {
    const inner: unknown = Object.hasOwn(holder, key) ? (holder as Values)[key] : undefined
    if (copies.has(inner)) {
      holder = inner as Values
      continue
    }
    const copy: Values | unknown[] = Array.isArray(inner) ? [...inner] : isRecord(inner) ? { ...inner } : {}
    if (!put(holder, key, copy)) return
    copies.add(copy)
    holder = copy
  }
  const last = path.at(-1)!
  if (!removes) put(holder, last, value)
  else if (Array.isArray(holder)) holder.splice(Number(last), 1)
  else delete holder[last]
}

/** Lists only grow one by one: a far index would make a list too long to store. */
function put(holder: Values | unknown[], key: string | number, value: unknown): boolean {
  if (!Array.isArray(holder)) {
    holder[key] = value
    return true
  }
  const limit = key === "length" ? Number(value) : Number(key)
  if (!Number.isInteger(limit) || limit < 0 || limit > holder.length) return false
  if (key === "length") holder.length = limit
  else holder[limit] = value
  return true
}

/** Older readers know mirrors by keys at the top; these follow the record `mirror` wherever there is one. */
function withOlderMirrorKeys(values: Values): Values {
  if (!isRecord(values.mirror)) return values
  // Each mirror comes and goes by itself, and the last one leaves an empty list.
  const isLeft = ([, value]: [string, unknown]) => !isRecord(value) || Object.keys(value).length > 0
  const mirror: Values = Object.fromEntries(Object.entries(values.mirror).filter(isLeft))
  values.mirror = mirror
  for (const [key, olderKey] of olderMirrorKeys) {
    if (mirror[key] === undefined) delete values[olderKey]
    else values[olderKey] = mirror[key]
  }
  if (!Object.keys(mirror).length) delete values.mirror
  return values
}

const olderMirrorKeys = [
  ["originalId", "originalId"],
  ["isMirrorRoot", "isVirtualRoot"],
  ["isMirrorSubRoot", "isVirtualSubRoot"],
  ["mirrorRootIds", "virtualRootIds"],
] as const
