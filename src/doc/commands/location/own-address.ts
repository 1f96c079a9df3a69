import { pageGlobals } from "../../../org/platform/page-globals"
import { parseHash } from "../../../org/util/parse-hash"
import { ServerUrl } from "../../../org/util/server-url"
import { findProjectIdByTruncatedProjectIdGlobally, resolveTruncatedVirtualProjectId } from "../../lookups/find-items"
import { isTruncatedProjectId, truncateProjectId } from "../../model/project-ids"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { isAddressOf } from "../../text/kinds/link"

/** Whether an address leads into this product: to the page's own origin or to the service's public one. */
export function isOurDomainLink(address: string): boolean {
  const host = hostOf(address)
  return host !== undefined && [globalThis.location?.origin, pageGlobals.PUBLIC_URL].some(own => hostOf(own) === host)
}

/** The same, or to an item of this outline on any other host: Plorin may have answered there before. */
export function leadsIntoOutline(address: string): boolean {
  return isOurDomainLink(address) || (hostOf(address) !== undefined && namesItem(address.slice(address.indexOf("#"))))
}

/**
 * A link's address as names and notes keep it. Those of items have no host, so that they outlive a move of Plorin to
 * another one. A link that shows its address keeps it.
 */
export function addressToStore(address: string, text = ""): string {
  if (isAddressOf(text, address)) return address
  const isHome = address === `${globalThis.location?.origin}/` || address === ServerUrl.forOthers("/")
  return pathToItem(address) ?? (isHome ? "/" : address)
}

/** A link's address as it leaves the outline, where it needs the host at which Plorin answers now. */
export function addressForOthers(stored: string): string {
  const address = pathToItem(stored) ?? stored
  return /^\/(?!\/)/.test(address) ? ServerUrl.forOthers(address) : address
}

/** Without the host. Pages of shared lists, which have a path of their own, are no such addresses. */
function pathToItem(address: string): string | undefined {
  const hash = /^(?:https?:\/\/[^/?#]+)?\/?(#\/.+)$/is.exec(address)?.[1]
  return hash && namesItem(hash) ? `/${hash}` : undefined
}

/** An item that was deleted counts. */
function namesItem(hash: string): boolean {
  const [name = ""] = parseHash(hash).pathNames
  return hash.startsWith("#/") && Boolean(findNamedId(name))
}

/** The id of the item that an address names by its short id. Null for an unknown item, undefined for another name. */
export function findNamedId(name: string): string | null | undefined {
  const id = isVirtualProjectId(name) ? truncateProjectId(name) : name
  if (!isTruncatedProjectId(id)) return undefined
  return findProjectIdByTruncatedProjectIdGlobally(id) ?? resolveTruncatedVirtualProjectId(id)
}

// The host itself is compared: an address that merely mentions ours in its path leads elsewhere.
function hostOf(address: string | undefined): string | undefined {
  if (!address) return undefined
  try {
    const { protocol, host } = new URL(address, globalThis.location?.origin)
    return protocol === "http:" || protocol === "https:" ? host : undefined
  } catch {
    return undefined
  }
}
