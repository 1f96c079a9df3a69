/** The origins whose pages may stand in a frame of ours. Whoever draws such a frame gives it `sandbox`. */
export const embedOrigins = { video: "https://www.youtube-nocookie.com", post: "https://platform.twitter.com" }

/**
 * The content security policy of the page, for every server that serves it. Should hostile markup ever get past the
 * page's own checks, it can neither run a script nor send anything away.
 *
 * @param html the page's index.html, whose inline scripts may run
 * @param outsideScripts addresses from which scripts may come, such as the user's own plug-ins
 */
export async function contentPolicy(html: string, outsideScripts: readonly string[] = []): Promise<string> {
  const inline = [...html.matchAll(/<script\b[^>]*>([\s\S]*?)<\/script>/g)].map(([, code = ""]) => code).filter(Boolean)
  const sources = {
    "default-src": ["'self'"],
    "script-src": ["'self'", ...(await Promise.all(inline.map(hashSource))), ...outsideScripts],
    "worker-src": ["'self'"],
    // The page writes its style sheets, and the user's, while it runs.
    "style-src": ["'self'", "'unsafe-inline'", "blob:"],
    "img-src": ["'self'", "blob:", "data:"],
    "media-src": ["'self'", "blob:"],
    "font-src": ["'self'", "data:"],
    "connect-src": ["'self'", "blob:", "data:", ...outsideScripts],
    "frame-src": ["'self'", ...Object.values(embedOrigins)],
    "form-action": ["'self'"],
    "object-src": [],
    "base-uri": [],
    "frame-ancestors": [],
  }
  return Object.entries(sources)
    .map(([directive, allowed]) => `${directive} ${allowed.join(" ") || "'none'"}`)
    .join("; ")
}

async function hashSource(code: string): Promise<string> {
  // Browsers hash the text as parsed, and a checkout on Windows may have other line ends.
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(code.replace(/\r\n?/g, "\n")))
  return `'sha256-${btoa(String.fromCharCode(...new Uint8Array(digest)))}'`
}
