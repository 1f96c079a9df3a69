import type { UserId } from "../../doc/model/item-record"

/** Whom a stored change concerns, besides its author: collected while it is made, told once it is stored. */
export class Effects {
  readonly documents = new Set<UserId>()
  readonly shares = new Set<string>()
  /** Shares that changed through another tree than the author's own: the author has to be told too. */
  readonly alsoForAuthor = new Set<string>()
  readonly lostShares: { user: UserId; share: string }[] = []
  readonly accounts = new Set<UserId>()
  readonly readStates: { user: UserId; changes: Record<string, number | null> }[] = []
  readonly invitations: { document: UserId; item: string; from: UserId; email: string; token: string }[] = []
  /** How many of them got no mail, and how many get it later. Known once the change is published. */
  unmailedInvitations = 0
  waitingInvitations = 0
}
