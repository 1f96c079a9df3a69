import type { NewItem } from "../../classes/item"
import type { ItemRecord, ProjectTreeInfo } from "../../model/item-record"
import type { Operation } from "../../operations/types"

/** What one tree tells the service in an exchange. */
export interface PushPollData {
  most_recent_operation_transaction_id: string
  /** Only when it differs: the page was started again on a newer outline while an exchange was unfinished. */
  most_recent_operation_transaction_id_when_pushpoll_initiated?: string
  operations?: Operation[]
  project_expansions_delta?: Record<string, boolean>
  share_id?: string
}

/** What the service answers for one tree. */
export interface PushPollResult {
  /** Missing for the user's own document. */
  share_id?: string | null
  error?: string
  new_most_recent_operation_transaction_id?: string
  /** A transaction as JSON: what the service ran of this push. */
  server_run_operation_transaction_json?: string
  /** Transactions as JSON, in their order: what others changed since the tree's transaction id. */
  concurrent_remote_operation_transactions?: string[]
  error_encountered_in_remote_operations?: boolean
  need_refreshed_project_tree?: boolean
  remote_operations_contain_undelete?: boolean

  // The page adds the fresh copy when the service asks for one
  refreshed_project_tree?: ItemRecord[]
  refreshed_root_project?: ItemRecord
  refreshed_shared_data?: ProjectTreeInfo["sharedData"]
  refreshed_read_states?: Record<string, number>
  refreshed_is_read_only?: boolean
  /** When the service has lost some of what this page had from it: tells whether this transaction is among it. */
  refreshed_lacks?: (transactionId: number | string) => boolean
}

export interface PushPollResponse {
  results?: PushPollResult[]
  newly_added_shared_project_share_ids?: string[]
  push_lock_timeout?: boolean
  logged_out?: boolean
  alert_message?: string
  dropdown_message?: string
  /** Added by the page. */
  newly_added_shared_project_trees?: ProjectTreeInfo[]
}

/** How one tree came out of an exchange. */
export interface CompletedExchange {
  outcome:
    | "merged"
    /** The service has run nothing, being busy: what was sent waits again and is sent anew soon. */
    | "postponed"
    /** It runs fewer operations at a time: what was sent waits again, and the next push, a smaller one, can go at once. */
    | "divided"
    | "refused"
    /** The list is no longer shared with the user. */
    | "closed"
    /** The reply can't be used. Operations that were sent stay in the exchange and are sent again as they are. */
    | "invalid"
    /** The same: what others changed can't be done here. */
    | "unmergeable"
  /** A fresh copy has replaced the tree. */
  isRefreshed?: boolean
  /** Operations that the service refused for good. They are lost, so they go to the error report. */
  dropped?: Operation[]
  /** What this device wrote in them, or in items that were deleted by the time it arrived. */
  lostWords?: NewItem[]
  /** Tells, once all has settled, whether these words stand in the tree after all. */
  areWordsThere?: () => boolean
  /**
   * The words that only this device still has, after the service went back to an older copy of its data. To be asked once
   * all trees are complete, since another one may have them. Answers no words whose ids are in `found`, and adds theirs.
   */
  wordsNotServed?: (found: Set<string>) => NewItem[]
  /** The service has put words of this user into the trash: another device has replaced them, or this one has. */
  overwritten?: "elsewhere" | "here" | undefined
}
