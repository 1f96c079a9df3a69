import type { PermissionLevel, SharedEmailRecord, SharedRecord, UserId } from "./item-record"

/** The record of an item's sharing. `share_id` is null until the service has confirmed a new share. */
export type RawSharedInfo = Omit<SharedRecord, "share_id"> & { share_id?: string | null }

/** With whom an item is shared: by a secret link, by invitations to e-mail addresses, or both. */
export class ItemSharedInfo {
  /** Changed in place: it is the item record's own part, and goes into later snapshots. */
  constructor(readonly rawItemSharedInfo: RawSharedInfo = { share_id: null }) {}

  getShareId(): string | null {
    return this.rawItemSharedInfo.share_id ?? null
  }

  setShareId(id: string): void {
    this.rawItemSharedInfo.share_id = id
  }

  isSharedViaUrl(): boolean {
    return "url_shared_info" in this.rawItemSharedInfo
  }

  isSharedViaEmail(): boolean {
    return "email_shared_info" in this.rawItemSharedInfo
  }

  makeCopyOfRawSharedInfoWithoutShareId(): RawSharedInfo {
    return { ...JSON.parse(JSON.stringify(this.rawItemSharedInfo)), share_id: null }
  }

  getUrlSharingPermissionLevel(): PermissionLevel | null {
    return this.rawItemSharedInfo.url_shared_info?.permission_level ?? null
  }

  getUrlAccessToken(): string | null {
    return this.rawItemSharedInfo.url_shared_info?.access_token ?? null
  }

  shareViaUrl(permissionLevel: PermissionLevel, accessToken?: string): void {
    this.rawItemSharedInfo.url_shared_info = { permission_level: permissionLevel, access_token: accessToken }
  }

  removeSharedUrl(): void {
    delete this.rawItemSharedInfo.url_shared_info
  }

  /** The invitations in the order in which they were made: the list itself, not a copy. */
  getEmailInfos(): SharedEmailRecord[] {
    return this.rawItemSharedInfo.email_shared_info?.emails ?? []
  }

  getSortedEmailInfos(): SharedEmailRecord[] {
    return this.getEmailInfos().toSorted((a, b) => (a.email < b.email ? -1 : a.email > b.email ? 1 : 0))
  }

  getInfoForEmail(email: string): SharedEmailRecord | null {
    return this.getEmailInfos().find(info => info.email === email) ?? null
  }

  shareViaEmail(): void {
    this.rawItemSharedInfo.email_shared_info ??= { emails: [] }
  }

  /** An address that is invited already keeps its token and gets the new level. */
  addSharedEmail(email: string, permissionLevel: PermissionLevel, accessToken: string): void {
    const info = this.getInfoForEmail(email)
    if (info) info.permission_level = permissionLevel
    else {
      const invitation = { email, access_token: accessToken, permission_level: permissionLevel }
      this.rawItemSharedInfo.email_shared_info?.emails.push(invitation)
    }
  }

  removeSharedEmail(email: string): void {
    const infos = this.getEmailInfos()
    const index = infos.findIndex(info => info.email === email)
    if (index >= 0) infos.splice(index, 1)
  }

  /** Links an invitation to an account, once; null undoes it. */
  registerSharedEmailUser(accessToken: string, userId: UserId | null): void {
    const info = this.infoForToken(accessToken)
    if (!info) return
    if (userId === null) delete info.user_id
    else info.user_id ??= userId
  }

  getSharedEmailUserId(accessToken: string): UserId | null {
    return this.infoForToken(accessToken)?.user_id ?? null
  }

  private infoForToken(accessToken: string) {
    return this.getEmailInfos().find(info => info.access_token === accessToken)
  }
}
