import type { PermissionLevel, UserId } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import type { JoinedText } from "../rules/join-text"
import type { EditedTexts } from "../rules/seen-texts"
import type { SplitText } from "../rules/split-text"

/**
 * Operation type → its data. A feature declares its types here by `declare module`, and serves them by
 * `registerOperationType`. Those that begin with "local:" are never sent; every other one has a schema in the service.
 */
export interface OperationData {
  edit: OfItem & {
    name?: string
    description?: string
    /** What the writer had before him. Only on its way to the service, which settles the edit. */
    seen?: EditedTexts["seen"]
    unseen?: EditedTexts["unseen"]
    metadataPatches?: MetadataPatch[]
    metadataInversePatches?: MetadataPatch[]
  }
  create: OfItem & { parentid: string; priority: number; isForSearch?: boolean }
  /** `project_trees` is a list of item records, as JSON. `after`: see `Destination`. */
  bulk_create: {
    parentid: string
    starting_priority: number
    after?: string
    /** Only on its way to the service. */
    split?: SplitText
    project_trees: string
    isForSearch?: boolean
  }
  /** `since`: when an item was completed that is so again by an undo. */
  complete: OfItem & { since?: number }
  uncomplete: OfItem
  /**
   * With `unused` it only deletes an item that holds nothing: another device may have written there since. That and
   * `joined` are only on their way to the service.
   */
  delete: OfItem & { joined?: JoinedText; unused?: boolean }
  /** `project_trees`: the cut item, from which the service makes it anew if the trash has been emptied since. */
  undelete: OfItem & Destination & { joined?: JoinedText; project_trees?: string }
  move: OfItem & Destination
  bulk_move: { projectids_json: string } & Destination
  share: OfItem & { share_id?: string }
  /** With `unused` it only ends a share that nobody has access to: another device may have invited somebody since. */
  unshare: OfItem & { unused?: boolean }
  add_shared_url: OfItem & { permission_level: PermissionLevel; access_token?: string | null }
  remove_shared_url: OfItem
  add_shared_email: OfItem & {
    shared_email: string
    permission_level: PermissionLevel
    access_token: string
    send_email_if_new?: boolean
  }
  remove_shared_email: OfItem & { shared_email: string }
  register_shared_email_user: OfItem & { access_token: string; user_id?: UserId | null }
  make_shared_subtree_placeholder: OfItem & { added_shared_project_share_id: string }
  set_read_state: { read_state_changes: Record<string, number | null> }
  // Only the service makes these.
  enable_team_space: OfItem
  disable_team_space: OfItem
  add_user_to_team_space: OfItem & { user_id: UserId }
  remove_user_from_team_space: OfItem & { user_id: UserId }
}

type OfItem = { projectid: string }
/**
 * `parentid` is null for a place outside the shared list that the reader sees.
 *
 * Items stay behind the sibling `after` while others write there, also when they are taken back and brought back. The
 * service turns it into the true `priority`: only what a page sends has it.
 */
type Destination = { parentid?: string | null; priority?: number; after?: string }

export type OperationType = keyof OperationData
/** The types that a page may send. */
export type SentOperationType = Exclude<OperationType, `local:${string}` | `${string}_team_space`>

/** One change of an outline. Its `type` narrows its `data`. */
export type Operation<T extends OperationType = OperationType> = Change<T> & OperationFrame

/** What an operation does, without its time and author. */
export type Change<T extends OperationType = OperationType> = {
  [K in T]: { type: K; data: OperationData[K] & Absent<OperationData[K]> }
}[T]

/** Any operation may be asked for the items and the place that it names. Types without them answer undefined. */
type Absent<Data> = {
  [Field in Exclude<"projectid" | "projectids_json" | "parentid" | "priority", keyof Data>]?: undefined
}

interface OperationFrame {
  /** Null (inverses of creations) and missing are different things. */
  client_timestamp: number | null
  /** Absent when the tree's owner made the change. */
  executed_by?: UserId
  /** Added when the operation has been applied: enough to build its inverse. */
  undo_data?: any
  /** `lost_words_of`: whose words the edit has replaced unseen. The service has put them into this user's trash. */
  server_data?: { was_noop?: boolean; lost_words_of?: UserId }
}

/** Operations that the service saved together. Its time and executor replace those of its operations. */
export interface OperationTransaction {
  id: number
  ops: Operation[]
  client_timestamp: number
  ex?: UserId | null
}

/** Serves an operation type that a feature adds. What `do` returns, if anything, is given to `undo`. */
export interface OperationTypeHandler<T extends OperationType = OperationType, UndoData = unknown> {
  type: T
  do(data: OperationData[T], clientTimestamp: number | null, executedBy: UserId | null, quiet: boolean): UndoData
  undo(
    data: OperationData[T],
    undoData: UndoData,
    clientTimestamp: number | null,
    executedBy: UserId | null,
  ): Operation[]
}
