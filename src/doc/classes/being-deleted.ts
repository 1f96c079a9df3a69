/** The ids of the items that are being deleted just now: nothing may find shelter below them. */
export const beingDeleted = new Set<string>()
