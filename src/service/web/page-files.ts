/*
 * Registers the routes through which browsers load the page program: a settings script made for
 * each request, redirects to the start page, and a catch-all that reads from the build folder. The
 * catch-all must come last, since Hono tries handlers in the order of their registration. All of
 * them pass through `routes.open`, whose no-store header the script and the files replace with
 * their own.
 */
import { existsSync, readFileSync, statSync } from "node:fs"
import { extname, join, normalize, sep } from "node:path"
import { filePart } from "../../org/util/byte-range"
import { contentPolicy } from "../../org/util/content-policy"
import { globalSettingsScript, type PageSettings } from "../../org/util/global-settings"
import type { Routes } from "./routes"

/**
 * Keys are lower-case with their dot, so the extension is lowered before the lookup.
 */
const types: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
  ".wasm": "application/wasm",
  ".txt": "text/plain; charset=utf-8",
}

/**
 * In seconds, as max-age wants it: 365 × 86,400.
 */
const year = 31_536_000

/** Serves the page program to browsers, from the same build as the desktop app's. */
export function addPageFiles(routes: Routes, pageFolder: string, settings: PageSettings = {}): void {
  const { context } = routes
  const folder = normalize(pageFolder)

  routes.open("get", "/global-settings.js", ({ c }) => {
    c.header("cache-control", "no-cache")
    // The two addresses come after the spread, so they win over settings of the same name.
    return c.body(globalSettingsScript({ ...settings, publicUrl: context.address, mediaUrl: "/media/" }), 200, {
      "content-type": types[".js"]!,
    })
  })

  // The log-in screen is part of the page.
  for (const path of ["/login", "/signup"]) {
    // The query stays: "/login?a=1" leads to "/?a=1".
    routes.open("get", path, ({ c }) => c.redirect(`/${new URL(c.req.url).search}`))
  }

  routes.open("get", "*", async ({ c }) => {
    const path = decodedPath(new URL(c.req.url).pathname)
    // `join` resolves "..", so the result may lie outside the folder. With the folder "/srv/page",
    // "/../page-old/x" becomes "/srv/page-old/x", which begins with the folder's name but not with
    // that name and a separator, and gets a 404. An undecodable path becomes "", which fails the
    // same check.
    const file = path === undefined ? "" : join(folder, path === "/" ? "index.html" : path)
    if (!file.startsWith(folder + sep) || !existsSync(file) || !statSync(file).isFile()) {
      return c.json({ error: "not_found" }, 404)
    }
    // The names of built files change with what is in them.
    const isLasting = /[\\/]assets[\\/]/.test(file)
    const bytes = readFileSync(file)
    const { status, start, end, headers } = filePart(c.req.header("range"), bytes.length)
    // An unknown extension is sent as plain bytes, and nosniff keeps browsers from guessing a
    // type. The policy is worked out from index.html, whichever file is asked for.
    return c.body(bytes.subarray(start, end), status, {
      ...headers,
      "content-type": types[extname(file).toLowerCase()] ?? "application/octet-stream",
      "cache-control": isLasting ? `public, max-age=${year}, immutable` : "no-cache",
      "content-security-policy": await contentPolicy(
        readFileSync(join(folder, "index.html"), "utf8"),
        settings.outsideScripts,
      ),
      "x-content-type-options": "nosniff",
      "x-frame-options": "DENY",
    })
  })
}

/**
 * Gives undefined for a broken escape such as "/%zz", on which decodeURIComponent throws, and for
 * a zero character, which no file name can hold.
 */
function decodedPath(path: string): string | undefined {
  try {
    const decoded = decodeURIComponent(path)
    return decoded.includes("\0") ? undefined : decoded
  } catch {
    return undefined
  }
}
