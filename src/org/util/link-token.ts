/**
 * The page of a link proves that it has the link by this header. Never by a request's address: proxies log those.
 */
export const LINK_TOKEN_HEADER = "X-Plorin-Link"

const PROTOCOL_PREFIX = "plorin-link."

/** A WebSocket can't be given headers, so a visitor's socket names the token as its sub-protocol. */
export const protocolOfToken = (token: string) => PROTOCOL_PREFIX + token

export function tokenOfProtocol(protocol: string | undefined): string | undefined {
  return protocol?.startsWith(PROTOCOL_PREFIX) ? protocol.slice(PROTOCOL_PREFIX.length) : undefined
}

/** For logs, reports and usage events: the text without the tokens of links and operations. */
export function withoutTokens(text: string): string {
  return text.replace(/\/s\/[^\s"'<>?#/]*\/[^\s"'<>?#\\]+/g, "/s/").replace(/("access_token":")[^"]*/g, "$1")
}
