/** Where a link that needed a log-in wanted to go. */
export function getNextRedirect(): string | undefined {
  const fromAddress = new URLSearchParams(window.location.search).get("next")
  const fromCookie = /(?:^|;\s*)next_redirect=([^;]*)/.exec(document.cookie)?.[1]?.replaceAll('"', "")
  return fromAddress || fromCookie || undefined
}
