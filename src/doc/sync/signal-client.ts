import { getSessionToken } from "../../org/envoy/session"
import { platformFlags } from "../../org/platform/flags"
import { pageGlobals } from "../../org/platform/page-globals"
import { isLoggedIn } from "../../org/user/user-readers"
import { protocolOfToken } from "../../org/util/link-token"
import { ServerUrl } from "../../org/util/server-url"
import { ReconnectingSocket } from "./reconnecting-socket"

export type Channel = { type: string; shared_id?: string }

export interface SignalHandlers {
  onConnect(client: SignalClient): void
  /** Signals may have been missed. */
  onReconnect(): void
  /** Nothing is signalled from now on. */
  onDisconnect(): void
  onDocumentUpdated(): void
  onEmbeddedDocumentUpdated(shareId: string): void
  onAccountUpdated(): void
  onReadStateUpdated(changes: Record<string, number | null>): void
  onDocumentUnshared(shareId: string): void
}

/** Hears from the service that something has changed. What it is, the page asks for in its usual ways. */
export class SignalClient {
  private socket: ReconnectingSocket | undefined
  private wasClosed = false
  private readonly subscriptions: Channel[][] = []

  connect(clientId: string, handlers: SignalHandlers): void {
    const visitorsToken = pageGlobals.LINK_TOKEN && !isLoggedIn() ? pageGlobals.LINK_TOKEN : undefined
    this.socket = new ReconnectingSocket(
      this.addressFor(clientId),
      {
        open: () => {
          for (const channels of this.subscriptions) this.doSubscribe(channels)
          if (this.wasClosed) handlers.onReconnect()
          else handlers.onConnect(this)
        },
        close: () => {
          this.wasClosed = true
          handlers.onDisconnect()
        },
        message: text => dispatch(text, handlers),
      },
      visitorsToken && protocolOfToken(visitorsToken),
    )
  }

  /** Asks for signals of the channels, now and after every reconnection. */
  subscribe(channels: Channel[]): void {
    this.subscriptions.push(channels)
    if (this.isOpen()) this.doSubscribe(channels)
  }

  doSubscribe(channels: Channel[]): void {
    this.socket?.send(JSON.stringify({ type: "do.subscribe", channels }))
  }

  isOpen(): boolean {
    return this.socket?.isOpen ?? false
  }

  /** Ends the wait for the next attempt: the service has just answered otherwise. */
  reconnect(): void {
    this.socket?.reconnect()
  }

  close(): void {
    this.socket?.close()
  }

  private addressFor(clientId: string): string {
    const address = ServerUrl.expand(`/ws/signal/${clientId}/`).replace(/^http/, "ws")
    const isPhoneApp = platformFlags.nativeIOS || platformFlags.nativeAndroid
    return isPhoneApp ? `${address}${getSessionToken() ?? ""}/` : address
  }
}

function dispatch(text: string, handlers: SignalHandlers) {
  let message: any
  try {
    message = JSON.parse(text)
  } catch {
    return
  }
  if (message?.type !== "signal.entity.updated") return
  const { channel } = message
  switch (channel?.type) {
    case "EMBED_DOCUMENT_UPDATE":
      return handlers.onEmbeddedDocumentUpdated(channel.shared_id)
    case "OWNER_DOCUMENT_UPDATE":
      return handlers.onDocumentUpdated()
    case "ACCOUNT_UPDATE":
      return handlers.onAccountUpdated()
    case "READ_STATE_UPDATED":
      return handlers.onReadStateUpdated(channel.data)
    case "DOCUMENT_UNSHARED":
      return handlers.onDocumentUnshared(message.shared_id)
  }
}
