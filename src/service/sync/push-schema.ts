import { z } from "zod"
import type { MetadataPatch } from "../../doc/model/metadata-patch"
import type { OperationData, OperationType, SentOperationType } from "../../doc/operations/types"
import { LONGEST_TEXT } from "../../doc/rules/longest-text"
import { largestMetadata } from "../outline/outline-transaction"

/** Ids are made by the page: 32 hexadecimal digits without the version bits of a UUID. */
const itemId = z.string().regex(/^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/)
const place = itemId.or(z.literal("None"))
const parent = place.nullish()
const priority = z.number().int().min(0).optional()
const level = z.literal([1, 2, 3])
const text = z.string()
const token = z.string().min(8).max(100)
const patches = z.array(
  z.looseObject({
    op: z.enum(["add", "replace", "remove"]),
    path: z.array(z.union([z.string(), z.number()])),
  }),
)

const projectid = place
const fields: { [T in SentOperationType]: z.ZodType<OperationData[T]> } = {
  edit: z.looseObject({
    projectid,
    name: text.optional(),
    description: text.optional(),
    metadataPatches: patches.optional(),
  }),
  create: z.looseObject({ projectid: itemId, parentid: place, priority: z.number().int().min(0) }),
  bulk_create: z.looseObject({ parentid: place, starting_priority: z.number().int().min(0), project_trees: text }),
  complete: z.looseObject({ projectid }),
  uncomplete: z.looseObject({ projectid }),
  delete: z.looseObject({ projectid }),
  undelete: z.looseObject({ projectid, parentid: parent, priority }),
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
  set_read_state: z.looseObject({ read_state_changes: z.record(z.string().max(100), z.number().int().nullable()) }),
}

const newItem = z.looseObject({
  id: itemId,
  nm: text.nullish(),
  no: text.nullish(),
  metadata: z.record(z.string(), z.unknown()).nullish(),
  ch: z.array(z.unknown()).nullish(),
})

export const pushedTrees = z.array(
  z.looseObject({
    share_id: z.string().nullish(),
    most_recent_operation_transaction_id: z.union([z.string(), z.number()]),
    operations: z.array(z.unknown()).nullish(),
    project_expansions_delta: z.record(z.string(), z.boolean()).nullish(),
  }),
)
export type PushedTree = z.infer<typeof pushedTrees>[number]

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
})

/** Reads one operation. Throws when it has another form than a page gives it. */
export function readOperation(value: unknown): PushedOperation {
  const { type, data, client_timestamp } = operationFrame.parse(value)
  if (Object.hasOwn(fields, type)) fields[type as SentOperationType].parse(data)
  const { undo_data: _undo, executed_by: _user, ...kept } = data as any
  const clientTimestamp = client_timestamp == null ? null : Math.floor(client_timestamp)
  const frame = { type: type as OperationType, clientTimestamp }
  if (isTooDeep(type, kept)) {
    // Even a refused operation is stored and sent to every page, so the deep part must go.
    for (const key of Object.keys(kept)) if (typeof kept[key] === "object") delete kept[key]
    return { ...frame, data: kept, isTooLarge: true }
  }
  const isTooLarge = type === "bulk_create" ? isTooLargePaste(kept.project_trees) : isTooLargeEdit(kept)
  return { ...frame, data: kept, isTooLarge }
}

const mostRecords = 50_000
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

const isTooLargeEdit = ({ name, description, metadataPatches }: any) =>
  tooLong(name) || tooLong(description) || (metadataPatches && JSON.stringify(metadataPatches).length > largestMetadata)

const tooLong = (value: unknown) => typeof value === "string" && value.length > LONGEST_TEXT

function isTooLargePaste(text: string): boolean {
  let count = 0
  const waiting = z.array(z.unknown()).parse(JSON.parse(text))
  for (let value = waiting.pop(); value !== undefined; value = waiting.pop()) {
    const { nm, no, metadata, ch } = newItem.parse(value)
    if (++count > mostRecords || tooLong(nm) || tooLong(no)) return true
    if (metadata && (isDeeperThan(deepestMetadata, metadata) || JSON.stringify(metadata).length > largestMetadata))
      return true
    if (ch) for (const child of ch) waiting.push(child)
  }
  return false
}
