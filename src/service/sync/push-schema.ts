import { z } from "zod"
import type { ItemRecord } from "../../doc/model/item-record"
import type { MetadataPatch } from "../../doc/model/metadata-patch"
import type { OperationData, OperationType, SentOperationType } from "../../doc/operations/types"
import { LONGEST_TEXT } from "../../doc/rules/longest-text"
import { textPieces } from "../../doc/rules/read-elements"
import type { EditedTexts } from "../../doc/rules/seen-texts"
import { hasCountlessMarks, hasManyMarks } from "../../org/text/plain-text"
import { getOrMake } from "../../org/util/get-or-make"
import { isRecord } from "../../org/util/is-record"
import { largestMetadata } from "../outline/outline-transaction"
import { holdsMoreValues } from "../web/read-body"

/**
 * Lists and records that outsiders may make as long as they like. Zod would go on behind the first wrong entry, and its
 * notes on a million of them fill the memory.
 */
function listOf<T = unknown>(isRight: (entry: unknown) => boolean) {
  return z.custom<T[]>(value => Array.isArray(value) && value.every(isRight))
}

function recordOf<T>(isRight: (entry: unknown, key: string) => boolean) {
  return z.custom<Record<string, T>>(
    value => isRecord(value) && Object.entries(value).every(([key, entry]) => isRight(entry, key)),
  )
}

/** Ids are made by the page: 32 hexadecimal digits without the version bits of a UUID. */
const idPattern = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/
const itemId = z.string().regex(idPattern)
const place = itemId.or(z.literal("None"))
const parent = place.nullish()
const priority = z.number().int().min(0).optional()
const level = z.literal([1, 2, 3])
const text = z.string()
const token = z.string().min(8).max(100)
const patches = listOf<MetadataPatch>(
  patch =>
    isRecord(patch) &&
    ["add", "replace", "remove"].includes(patch.op as string) &&
    Array.isArray(patch.path) &&
    patch.path.every(key => typeof key === "string" || Number.isFinite(key)),
)

const seenText = z.object({ start: z.number().int().min(0), end: z.number().int().min(0), text })

const joined = z.object({ name: text, below: text, projectid: text.optional() }).optional()

const projectid = place
const fields: { [T in SentOperationType]: z.ZodType<OperationData[T]> } = {
  edit: z.looseObject({
    projectid,
    name: text.optional(),
    description: text.optional(),
    seen: z.object({ name: seenText.optional(), description: seenText.optional() }).optional(),
    unseen: z.object({ name: z.literal(true).optional(), description: z.literal(true).optional() }).optional(),
    metadataPatches: patches.optional(),
  }),
  create: z.looseObject({ projectid: itemId, parentid: place, priority: z.number().int().min(0) }),
  bulk_create: z.looseObject({
    parentid: place,
    starting_priority: z.number().int().min(0),
    split: z.object({ projectid: itemId, rest: text, seen: seenText }).optional(),
    project_trees: text,
  }),
  complete: z.looseObject({ projectid, since: z.number().optional() }),
  uncomplete: z.looseObject({ projectid }),
  delete: z.looseObject({ projectid, joined }),
  undelete: z.looseObject({ projectid, parentid: parent, priority, joined, project_trees: text.optional() }),
  move: z.looseObject({ projectid, parentid: parent, priority }),
  bulk_move: z.looseObject({ projectids_json: text, parentid: parent, priority }),
  share: z.looseObject({ projectid }),
  unshare: z.looseObject({ projectid }),
  add_shared_url: z.looseObject({ projectid, permission_level: level, access_token: token.nullish() }),
  remove_shared_url: z.looseObject({ projectid }),
  add_shared_email: z.looseObject({
    projectid,
    shared_email: text.max(320),
    permission_level: level,
    access_token: token,
  }),
  remove_shared_email: z.looseObject({ projectid, shared_email: text }),
  register_shared_email_user: z.looseObject({ projectid, access_token: token, user_id: z.number().int().nullish() }),
  make_shared_subtree_placeholder: z.looseObject({ projectid: itemId, added_shared_project_share_id: text }),
  set_read_state: z.looseObject({
    read_state_changes: recordOf<number | null>(
      (time, key) => key.length <= 100 && (time === null || Number.isSafeInteger(time)),
    ),
  }),
}

const isText = (value: unknown) => value == null || typeof value === "string"
/** A plain check, for there may be 50,000 in one operation. */
const newItem = z.custom<ItemRecord>(
  value =>
    isRecord(value) &&
    typeof value.id === "string" &&
    idPattern.test(value.id) &&
    isText(value.nm) &&
    isText(value.no) &&
    (value.metadata == null || isRecord(value.metadata)) &&
    (value.ch == null || Array.isArray(value.ch)),
)

const pushedTree = z.looseObject({
  share_id: z.string().nullish(),
  most_recent_operation_transaction_id: z.union([z.string(), z.number()]),
  operations: listOf(() => true).nullish(),
  project_expansions_delta: recordOf<boolean>(isExpanded => typeof isExpanded === "boolean").nullish(),
})
export type PushedTree = z.infer<typeof pushedTree>

/**
 * Reads the trees of a push, but not their operations yet. A page that has opened a list twice names it twice, too: its
 * parts are taken together, since else all that came with them would be refused.
 */
export function readTrees(value: unknown): PushedTree[] {
  const parts = new Map<string, PushedTree[]>()
  for (const entry of z.array(z.unknown()).parse(value)) {
    const tree = pushedTree.parse(entry)
    getOrMake(parts, tree.share_id || "", () => []).push(tree)
  }
  return [...parts.values()].map(takeTogether)
}

/** The newest transaction that the page knows of the tree. */
export const baseOf = (tree: PushedTree): number => Number(tree.most_recent_operation_transaction_id) || 0

function takeTogether(parts: PushedTree[]): PushedTree {
  const oldest = parts.reduce((one, other) => (baseOf(other) < baseOf(one) ? other : one))
  if (parts.length === 1) return oldest
  return {
    ...oldest,
    operations: parts.flatMap(({ operations }) => operations ?? []),
    project_expansions_delta: Object.fromEntries(
      parts.flatMap(({ project_expansions_delta }) => Object.entries(project_expansions_delta ?? {})),
    ),
  }
}

/** The push asks for more than one request may. Its page sends it again in smaller parts. */
export class TooMuchError extends Error {}

export interface PushedOperation {
  /** A newer page may send a type that isn't in the table: it is logged and passed on. */
  type: OperationType
  data: any
  clientTimestamp: number | null
  /** Over a limit: it is refused, but the rest of the push runs. */
  isTooLarge: boolean
}

const operationFrame = z.object({
  type: z.string().min(1).max(100),
  data: z.record(z.string(), z.unknown()),
  client_timestamp: z.number().min(Number.MIN_SAFE_INTEGER).max(Number.MAX_SAFE_INTEGER).nullish(),
  undo_data: z.unknown().optional(),
})

/**
 * Reads one operation. Throws when it has another form than a page gives it, and a `TooMuchError` when it concerns too
 * many items: then its page can divide it.
 */
export function readOperation(value: unknown): PushedOperation {
  const { type, data, client_timestamp, undo_data } = operationFrame.parse(value)
  if (Object.hasOwn(fields, type)) fields[type as SentOperationType].parse(data)
  const { undo_data: _undo, executed_by: _user, ...kept } = data as any
  // Pages of former versions tell what their user saw only by this. Scripts send neither: their texts stand for themselves.
  if (type === "edit") kept.seen ??= seenBefore(undo_data)
  const isDeep = isTooDeep(type, kept)
  // Even a refused operation is stored and sent to every page, so the deep part must go.
  if (isDeep) for (const key of Object.keys(kept)) if (typeof kept[key] === "object") delete kept[key]
  return {
    type: type as OperationType,
    data: kept,
    clientTimestamp: client_timestamp == null ? null : Math.floor(client_timestamp),
    isTooLarge: isDeep || isTooLarge(type, kept),
  }
}

/** Checks what it reads: undo data may hold anything, and nothing else looks at it. */
function seenBefore(undoData: unknown): EditedTexts["seen"] {
  if (!isRecord(undoData)) return undefined
  const whole = (text: unknown) => (typeof text === "string" ? { start: 0, end: 0, text } : undefined)
  const [name, description] = [whole(undoData.previous_name), whole(undoData.previous_description)]
  return name || description ? { name, description } : undefined
}

/** In the JSON of a push, or in one operation's list, outside of texts: each takes time and memory before any check. */
export const mostValues = 1_000_000
const mostRecords = 50_000
const mostReadStates = 100_000
/** SQLite, `JSON.stringify` and the browser's storage all fail on JSON that is nested deeply enough. */
const deepestMetadata = 50

function isTooDeep(type: string, data: { metadataPatches?: MetadataPatch[] }): boolean {
  // A patch's value lies three levels down in its operation.
  if (isDeeperThan(deepestMetadata + 3, data)) return true
  const patches = type === "edit" ? (data.metadataPatches ?? []) : []
  return patches.some(({ path, value }) => isDeeperThan(deepestMetadata - path.length, value))
}

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return levels < 0
  return levels < 1 || Object.values(value).some(inner => isDeeperThan(levels - 1, inner))
}

function isTooLarge(type: string, data: any): boolean {
  switch (type) {
    case "bulk_create":
      return isTooLargePaste(data.project_trees)
    case "bulk_move":
      refuseCountless(data.projectids_json, mostRecords)
      return false
    case "set_read_state":
      return Object.keys(data.read_state_changes).length > mostReadStates
    default: {
      const { name, description, metadataPatches: patches } = data
      return isTooLargeText(name) || isTooLargeText(description) || (patches && isTooLargeJson(patches))
    }
  }
}

function isTooLargeText(markup?: string | null): boolean {
  if (!markup || markup.length < 1000) return false
  if (markup.length > LONGEST_TEXT || hasCountlessMarks(markup)) return true
  if (!hasManyMarks(markup)) return false
  // Tags that show nothing may stand between them.
  return hasCountlessMarks(textPieces(markup)?.join("") ?? "")
}

function isTooLargeJson(value: unknown): boolean {
  const json = JSON.stringify(value)
  return json.length > largestMetadata || hasCountlessMarks(json)
}

function refuseCountless(json: string, most = mostValues) {
  if (holdsMoreValues(json, most)) throw new TooMuchError("it concerns too many items")
}

export function isTooLargePaste(text: string): boolean {
  refuseCountless(text)
  let count = 0
  const waiting = z.array(z.unknown()).parse(JSON.parse(text))
  for (let value = waiting.pop(); value !== undefined; value = waiting.pop()) {
    const { nm, no, metadata, ch } = newItem.parse(value)
    if (++count > mostRecords) throw new TooMuchError("it makes too many items")
    if (isTooLargeText(nm) || isTooLargeText(no)) return true
    if (metadata && (isDeeperThan(deepestMetadata, metadata) || isTooLargeJson(metadata))) return true
    if (ch) for (const child of ch) waiting.push(child)
  }
  return false
}
