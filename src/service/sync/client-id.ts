import { createHmac } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import { getOrMake } from "../../org/util/get-or-make"
import { generateRandomId } from "../../org/util/random-id"
import type { Access } from "../outline/documents"
import type { Share } from "../outline/share-table"
import type { ServiceContext } from "../service-context"
import { secretKey } from "../storage/secret-key"

/** A page of another user can't pass this id off as its own: `openSignals` reads the number in it. */
export const newClientId = (user: UserId): string => `${user}x${generateRandomId(16)}`

/**
 * That of a visitor's page tells, signed, with which transaction it began: he may not read what was overwritten or deleted
 * before. Nothing else is known of him.
 */
export function visitorClientId(context: ServiceContext, { document, share }: Access): string {
  const start = `v${context.documents.newest(document)}x${generateRandomId(16)}`
  return start + signatureOf(context, share, start)
}

/** With which transaction pages began whose ids aren't signed by the present key. */
const firstHeard = new Map<string, number>()

/**
 * The transaction with which a visitor's page began. One that has been open since before an update, or since the key was
 * lost, counts as begun when the service first hears of it.
 */
export function startOfVisit(context: ServiceContext, { document, share }: Access, clientId: string): number {
  const [, start, transaction, signature] = /^(v(\d+)x\w{16})(\w+)$/.exec(clientId) ?? []
  if (signature && signature === signatureOf(context, share, start!)) return Number(transaction)
  if (firstHeard.size > 10_000) firstHeard.clear()
  const visit = [share.id, share.linkToken, clientId].join()
  return getOrMake(firstHeard, visit, () => context.documents.newest(document))
}

/** The token is in it, so that a page of a former link doesn't go on with the new one. */
const signatureOf = ({ folder }: ServiceContext, { id, linkToken }: Share, start: string) =>
  createHmac("sha256", secretKey(folder.path)).update([id, linkToken, start].join()).digest("hex").slice(0, 32)
