import * as http from "node:http"
import * as https from "node:https"
import { type AddressInfo, createServer as createTwin, type Server as NetServer, type Socket } from "node:net"
import type { Duplex } from "node:stream"
import tls from "node:tls"
import { getRequestListener } from "@hono/node-server"
import { LONGEST_REQUEST_MS } from "../org/util/file-limits"
import { globalSettingsScript, type PageSettings } from "../org/util/global-settings"
import { pageFiles } from "../service/page-files"

export const PAGE_PORTS = [60000, 61000, 62000]

export interface PageServerOptions extends PageSettings {
  /** The built page. */
  folder: string
  /** Where the service answers. */
  service: string
  /** The address under which others know the service, and the only `Origin` it takes. */
  publicAddress: string
}

/**
 * Serves the page to this machine and forwards every other request, sockets included, to the service. So the page
 * talks to its own origin only, with the service's cookies.
 */
export function createPageServer(options: PageServerOptions): http.Server {
  if (new URL(options.service).protocol === "https:") trustSystem()
  const files = getRequestListener(pageFiles(options.folder, options).fetch, {
    overrideGlobalObjects: false,
    // Paths that can't be read lead to no file.
    errorHandler: () => new Response(null, { status: 404 }),
  })
  const server = http.createServer((request, response) => {
    if (!isOwnPage(request)) return response.writeHead(403, { "content-type": "text/plain" }).end("Forbidden")
    const path = pathOf(request.url)
    if (path === "/global-settings.js") {
      response.writeHead(200, {
        "content-type": "text/javascript; charset=utf-8",
        "cache-control": "no-cache",
      })
      return response.end(globalSettingsScript({ ...options, publicUrl: options.publicAddress }))
    }
    if (isEntry(path) || /^\/(assets|media)\//.test(path)) return files(request, response)
    forward(options, request, response)
  })
  server.requestTimeout = LONGEST_REQUEST_MS
  server.on("upgrade", (request: http.IncomingMessage, socket: Duplex, head: Buffer) => {
    if (isOwnPage(request)) forwardSocket(options, request, socket, head)
    else socket.destroy()
  })
  return server
}

/**
 * Whether a request comes from the page that this server serves. Cookies don't separate ports, so a page of any other
 * local server, or one that gave its own name this machine's address, could otherwise act for the user.
 */
function isOwnPage({ headers, socket, url }: http.IncomingMessage): boolean {
  const own = `localhost:${socket.localPort}`
  if (headers.host !== own) return false
  if (headers.origin !== undefined && headers.origin !== `http://${own}`) return false
  const site = headers["sec-fetch-site"]
  if (site === undefined || site === "same-origin" || site === "none") return true
  // A link on another page may lead to ours, but to nothing that the service answers with the user's session.
  return headers["sec-fetch-dest"] === "document" && isEntry(pathOf(url))
}

/** Node knows the public authorities only. The system, as browsers do, may also trust a company's, or one's own. */
function trustSystem() {
  // Since Node 22.15.
  const { getCACertificates } = tls as { getCACertificates?(kind: "default" | "system"): string[] }
  if (!getCACertificates) return
  const ca = [...getCACertificates("default"), ...getCACertificates("system")]
  https.globalAgent.options.secureContext = tls.createSecureContext({ ca })
}

const pathOf = (url = "/") => url.replace(/[?#].*$/, "")
const isEntry = (path: string) => path === "/" || path === "/index.html"

function ask({ service, publicAddress }: PageServerOptions, { url, method, headers }: http.IncomingMessage) {
  const target = new URL(service)
  // Trailers aren't passed on, and Node throws when one is announced for a body that has a length.
  const { referer: _referer, trailer: _trailer, ...sent } = headers
  return (target.protocol === "https:" ? https : http).request(target, {
    // As it stands: a path that begins with "//" would name another host if it were resolved.
    path: url,
    method,
    headers: { ...sent, host: target.host, ...(headers.origin && { origin: new URL(publicAddress).origin }) },
  })
}

function forward(options: PageServerOptions, request: http.IncomingMessage, response: http.ServerResponse) {
  const asked = ask(options, request)
  asked.on("response", answer => {
    const { trailer: _, ...headers } = answer.headers
    for (const address of [options.service, options.publicAddress]) {
      const { origin } = new URL(address)
      if (headers.location?.startsWith(`${origin}/`)) headers.location = headers.location.slice(origin.length)
    }
    response.writeHead(answer.statusCode ?? 502, headers)
    answer.on("error", () => response.destroy())
    answer.pipe(response)
  })
  // Without the service the page must see what it would see without a network, not an answer.
  asked.on("error", error => {
    if (!response.destroyed) tellOnce(error)
    response.destroy()
  })
  response.on("close", () => asked.destroy())
  request.pipe(asked)
}

const told = new Set<string>()

/** Says in the terminal why the service can't be reached: the page can't know. */
function tellOnce({ message, code = "" }: NodeJS.ErrnoException) {
  const reason = message || code
  if (told.has(reason)) return
  told.add(reason)
  const isUnknown = /SELF_SIGNED|ISSUER_CERT|VERIFY_LEAF/.test(code)
  const advice = isUnknown ? " Name the file with its authority's certificate in NODE_EXTRA_CA_CERTS." : ""
  console.error(`The service can't be reached: ${reason}.${advice}`)
}

function forwardSocket(options: PageServerOptions, request: http.IncomingMessage, socket: Duplex, head: Buffer) {
  const asked = ask(options, request)
  socket.on("error", () => asked.destroy())
  asked.on("error", () => socket.destroy())
  asked.on("response", answer => {
    socket.end(`HTTP/1.1 ${answer.statusCode} ${answer.statusMessage}\r\nconnection: close\r\n\r\n`)
    answer.resume()
  })
  asked.on("upgrade", (answer, far: Socket, farHead) => {
    const lines: string[] = []
    for (let at = 0; at < answer.rawHeaders.length; at += 2) {
      lines.push(`${answer.rawHeaders[at]}: ${answer.rawHeaders[at + 1]}`)
    }
    socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join("\r\n")}\r\n\r\n`)
    if (farHead.length) socket.write(farHead)
    if (head.length) far.write(head)
    far.on("error", () => socket.destroy()).on("close", () => socket.destroy())
    socket.on("close", () => far.destroy())
    far.pipe(socket).pipe(far)
  })
  asked.end()
}

/** Listens on the first port that is free, for this machine only, and gives that port. */
export async function runOnFirstAvailablePort(server: NetServer, ports: number[]): Promise<number> {
  for (const port of ports) {
    try {
      await listen(server, port, "127.0.0.1")
    } catch (error) {
      if (isBusy(error)) continue
      throw error
    }
    // To the page "localhost" may mean either address. Another program must not answer on the second one.
    const twin = createTwin(socket => server.emit("connection", socket))
    const { port: found } = server.address() as AddressInfo
    try {
      await listen(twin, found, "::1")
      server.once("close", () => twin.close())
    } catch (error) {
      if (isBusy(error)) {
        await new Promise(resolve => server.close(resolve))
        continue
      }
      // A machine without IPv6.
    }
    return found
  }
  throw new Error("All tried ports are already in use")
}

// Windows reserves whole ranges of high ports, and answers EACCES for them.
const isBusy = (error: unknown) => ["EADDRINUSE", "EACCES"].includes((error as NodeJS.ErrnoException).code ?? "")

function listen(server: NetServer, port: number, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const done = () => {
      server.off("error", fail)
      resolve()
    }
    const fail = (error: Error) => {
      server.off("listening", done)
      reject(error)
    }
    server.once("error", fail).once("listening", done).listen(port, address)
  })
}
