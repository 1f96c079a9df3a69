import type { IncomingMessage, Server } from "node:http"
import type { Duplex } from "node:stream"
import { type WebSocket, WebSocketServer } from "ws"
import { tokenOfProtocol } from "../../org/util/link-token"
import { VISITOR } from "../outline/share-table"
import type { ServiceContext } from "../service-context"
import { findToken } from "../sharing/join"
import { sessionTokens, visitorsOf } from "../web/routes"
import type { SignalConnection } from "./signal-hub"

const pingInterval = 30_000
/** In bytes, for each line. */
const mostUnread = 8 * 2 ** 20

export interface SocketRequest {
  /** The path, with or without what stands before it. */
  url: string
  cookie?: string | undefined
  origin?: string | undefined
  /** The sub-protocol, by which a visitor names the link's token. */
  protocol?: string | undefined
}

/** Opens a line for signals, or tells with which status the request is refused. */
export function openSignals(
  context: ServiceContext,
  { url, cookie, origin, protocol }: SocketRequest,
  line: Pick<SignalConnection, "send" | "close">,
): SignalConnection | number {
  const client = /^(?:\w+:\/\/[^/]+)?\/ws\/signal\/([A-Za-z0-9]+)\/?(?:\?|$)/.exec(url)?.[1]
  if (!client) return 404
  if (origin && origin !== context.address) return 403
  const linkToken = tokenOfProtocol(protocol)
  if (linkToken !== undefined) {
    const visitor = { user: VISITOR, linkToken }
    const found = findToken(context.documents, linkToken)
    if (!found || !context.documents.pageAccess(visitor, found.share.id)) return 401
    const account = visitorsOf(found.document)
    const visitedShare = found.share.id
    return context.signals.connect({ ...visitor, account, visitedShare, client, sessionHash: "", ...line })
  }
  const session = context.sessions.find(sessionTokens(cookie))
  if (!session || session.isPending) return 401
  const owner = /^(\d+)x/.exec(client)?.[1]
  if (owner && owner !== String(session.user)) return 403
  if (context.signals.isFull(session.user)) return 429
  const { user, tokenHash: sessionHash } = session
  return context.signals.connect({ user, account: user, client, sessionHash, ...line })
}

/** Serves signals over the web sockets of an HTTP server. */
export function serveSignals(context: ServiceContext, server: Server): () => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 2 ** 20 })
  const answered = new WeakMap<WebSocket, number>()

  server.on("upgrade", (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    // From here on the server no longer handles errors of the connection. Without a listener one would end the process.
    stream.on("error", () => stream.destroy())
    let socket: WebSocket | undefined
    const line = {
      send(text: string) {
        socket?.send(text)
        // Whoever doesn't read is cut off, and asks for what it has missed after connecting again.
        if (socket && socket.bufferedAmount > mostUnread) socket.terminate()
      },
      close: () => socket?.close(),
    }
    const { cookie, origin, "sec-websocket-protocol": protocol } = request.headers
    const connection = openSignals(context, { url: request.url ?? "", cookie, origin, protocol }, line)
    if (typeof connection === "number") {
      stream.end(`HTTP/1.1 ${connection} Refused\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)
      return
    }
    // A line that ends before the socket is open must not stay in the list.
    stream.once("close", () => context.signals.disconnect(connection))
    sockets.handleUpgrade(request, stream, head, opened => {
      socket = opened
      answered.set(opened, 0)
      opened.on("pong", () => answered.set(opened, 0))
      opened.on("message", async data => {
        // Reads one message and then lets others in: otherwise a flood of messages would come before them.
        opened.pause()
        await context.thread.run(connection.account, () => context.signals.receive(connection, data.toString()))
        setImmediate(() => opened.resume())
      })
      opened.on("error", () => opened.terminate())
    })
  })

  const pings = setInterval(() => {
    for (const socket of sockets.clients) {
      const missed = answered.get(socket) ?? 0
      if (missed >= 2) socket.terminate()
      else {
        answered.set(socket, missed + 1)
        socket.ping()
      }
    }
  }, pingInterval).unref()

  return () => {
    clearInterval(pings)
    for (const socket of sockets.clients) socket.terminate()
    sockets.close()
  }
}
