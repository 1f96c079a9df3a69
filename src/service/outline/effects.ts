import type { UserId } from "../../doc/model/item-record"

/** Whom a stored change concerns, besides its author: collected while it is made, told once it is stored. */
export interface Effects {
  documents: Set<UserId>
  shares: Set<string>
  /** Shares that changed through another tree than the author's own: the author has to be told too. */
  alsoForAuthor: Set<string>
  lostShares: { user: UserId; share: string }[]
  accounts: Set<UserId>
  readStates: { user: UserId; changes: Record<string, number | null> }[]
  invitations: { document: UserId; item: string; from: UserId; email: string; token: string }[]
  /** How many of them got no mail, and how many get it later. Known once the change is published. */
  unmailedInvitations: number
  waitingInvitations: number
}

export const emptyEffects = (): Effects => ({
  documents: new Set(),
  shares: new Set(),
  alsoForAuthor: new Set(),
  lostShares: [],
  accounts: new Set(),
  readStates: [],
  invitations: [],
  unmailedInvitations: 0,
  waitingInvitations: 0,
})
