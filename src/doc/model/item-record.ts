/** A user's number. -1 stands for nobody. */
export type UserId = number

/** An item as it is stored, sent and copied. Keys without a value are left out, never null. */
export interface ItemRecord {
  id: string
  /** Name, as markup. */
  nm?: string
  /** Note, as markup. */
  no?: string
  /** Completion time. This and the other times count whole seconds since the owner joined. */
  cp?: number
  ct?: number
  cb?: UserId
  lm?: number
  /** Who changed it last; absent for the owner. */
  lmb?: UserId
  ch?: ItemRecord[]
  metadata?: Record<string, unknown>
  /** Made by a guide, until the user touches it. */
  gid?: string
  /** The share id of the list that this placeholder shows. */
  as?: string
  shared?: SharedRecord
  archived_count?: number
}

export type PermissionLevel = 1 | 2 | 3

export interface SharedEmailRecord {
  email: string
  access_token: string
  permission_level: PermissionLevel
  user_id?: UserId
}

export interface SharedRecord {
  share_id?: string
  url_shared_info?: { permission_level: PermissionLevel; access_token?: string }
  email_shared_info?: { emails: SharedEmailRecord[] }
}

/** What a tree is built from: one document, or the part of another user's document that is shared. */
export interface ProjectTreeInfo {
  /** Null for the user's own document, else the shared root without its children. */
  rootProject: ItemRecord | null
  rootProjectChildren: ItemRecord[]
  initialMostRecentOperationTransactionId: string
  /**
   * When the service went on from an older copy of its data: the newest transaction in that copy, and the next one since.
   * Those between them are lost there.
   */
  restorations?: [newest: number, next: number][]
  initialPollingIntervalInMs: number
  serverExpandedProjectsList: string[]
  isReadOnly: boolean
  ownerId: UserId
  dateJoinedTimestampInSeconds: number
  shareId?: string
  shareType: "url" | "email" | null
  sharedData?: Record<string, { team_space?: { is_team_space: boolean; is_member: boolean } }>
}
