import { pageGlobals } from "../../../org/platform/page-globals"

/** Whether an address leads into this product: to the page's own origin or to the service's public one. */
export function isOurDomainLink(address: string): boolean {
  const host = hostOf(address)
  return host !== undefined && [globalThis.location?.origin, pageGlobals.PUBLIC_URL].some(own => hostOf(own) === host)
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
