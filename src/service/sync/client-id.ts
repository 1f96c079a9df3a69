import { createHmac } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import { generateRandomId } from "../../org/util/random-id"
import type { Access } from "../outline/documents"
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
  return start + signatureOf(context, share.id, start)
}

/** The transaction with which a visitor's page began, if this service has given it its id. */
export function startOfVisit(context: ServiceContext, shareId: string, clientId: string): number | undefined {
  const [, start, transaction, signature] = /^(v(\d+)x\w{16})(\w+)$/.exec(clientId) ?? []
  return signature && signature === signatureOf(context, shareId, start!) ? Number(transaction) : undefined
}

const signatureOf = ({ folder }: ServiceContext, ...parts: string[]) =>
  createHmac("sha256", secretKey(folder.path)).update(parts.join()).digest("hex").slice(0, 32)
