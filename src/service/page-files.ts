import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { serveStatic } from "@hono/node-server/serve-static"
import { type Context, Hono } from "hono"
import { contentPolicy } from "../org/util/content-policy"
import { globalSettingsScript, type PageSettings } from "../org/util/global-settings"
import type { Routes } from "./web/routes"

const year = 31_536_000

/** The built page, for every server that serves it. Nothing outside of its folder can be reached. */
export function pageFiles(folder: string, { outsideScripts }: PageSettings): Hono {
  const app = new Hono()
  app.notFound(c => c.json({ error: "not_found" }, 404, { "cache-control": "no-store" }))
  // The server that asks notes it in its own log.
  app.onError(error => {
    throw error
  })
  const onFound = async (_path: string, c: Context) => {
    const html = await readFile(join(folder, "index.html"), "utf8")
    // The names of built files change with what is in them.
    const isLasting = c.req.path.startsWith("/assets/")
    c.header("accept-ranges", "bytes")
    c.header("cache-control", isLasting ? `public, max-age=${year}, immutable` : "no-cache")
    c.header("content-security-policy", await contentPolicy(html, outsideScripts))
    c.header("x-content-type-options", "nosniff")
    c.header("x-frame-options", "DENY")
    // A browser that knew it would ask for the rest of a file only if that is unchanged, and get it in any case.
    c.header("last-modified", undefined)
  }
  return app.get("*", serveStatic({ root: folder, onFound }))
}

/** Serves the page program to browsers, from the same build as the desktop app's. */
export function addPageFiles(routes: Routes, folder: string, settings: PageSettings = {}): void {
  const { context } = routes
  const files = pageFiles(folder, settings)

  routes.open("get", "/global-settings.js", ({ c }) => {
    c.header("cache-control", "no-cache")
    return c.body(globalSettingsScript({ ...settings, publicUrl: context.address, mediaUrl: "/media/" }), 200, {
      "content-type": "text/javascript; charset=utf-8",
    })
  })

  // The log-in screen is part of the page.
  for (const path of ["/login", "/signup"]) {
    routes.open("get", path, ({ c }) => c.redirect(`/${new URL(c.req.url).search}`))
  }

  routes.open("get", "*", ({ c }) => files.fetch(c.req.raw))
}
