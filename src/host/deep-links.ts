const SCHEME = "plorin://"

/** The form in which the page follows a link of the app's own scheme. */
export const pageForm = (link: string) => link.replace(SCHEME, "https://")

export const isDeepLink = (text: string) => text.startsWith(SCHEME)

/**
 * The link among a launch's arguments. On Windows, which hands links over this way, the first argument stands in for
 * one; the system puts arguments of its own before the link.
 */
export function linkIn(args: string[], platform: NodeJS.Platform): string | undefined {
  const link = args.find(isDeepLink) ?? (platform === "win32" ? args[0] : undefined)
  return link && pageForm(link)
}
