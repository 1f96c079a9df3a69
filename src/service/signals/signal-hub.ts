import type { UserId } from "../../doc/model/item-record"
import type { Documents, Reader } from "../outline/documents"
import type { Effects } from "../outline/effects"
import { VISITOR } from "../outline/share-table"
import { holdsMoreValues } from "../web/read-body"

export interface SignalConnection extends Reader {
  /** The account in whose turn its messages are read (see `MainThread`). */
  account: unknown
  /** The one share that a visitor may hear of. */
  visitedShare?: string
  client: string
  sessionHash: string
  send(text: string): void
  close(): void
}

interface Channel {
  type: string
  shared_id?: string
}

/** Tells open pages that something changed. Signals carry no text of any outline: the page then asks for it. */
export class SignalHub {
  readonly #channels = new Map<SignalConnection, Set<string>>()

  constructor(
    readonly access: Documents["pageAccess"],
    /** Waits for the turn of what is told about one document. */
    readonly pause: (document: UserId) => Promise<void>,
  ) {}

  connect(connection: SignalConnection): SignalConnection {
    this.#channels.set(connection, new Set())
    return connection
  }

  /** Whether a user has as many lines as their devices and tabs could ever need. */
  isFull(user: UserId): boolean {
    return [...this.#channels.keys()].filter(connection => connection.user === user).length >= mostLines
  }

  disconnect(connection: SignalConnection): void {
    this.#channels.delete(connection)
  }

  receive(connection: SignalConnection, text: string): void {
    const subscriptions = this.#channels.get(connection)
    // The line, or the whole service, may have closed while the message waited.
    if (!subscriptions) return
    if (holdsMoreValues(text, 10 * mostChannels)) return
    let message: any
    try {
      message = JSON.parse(text)
    } catch {
      return
    }
    if (message?.type !== "do.subscribe" || !Array.isArray(message.channels)) return
    for (const channel of message.channels.slice(0, mostChannels)) {
      const { type, shared_id } = channel ?? {}
      if (type === "EMBED_DOCUMENT_UPDATE") {
        if (typeof shared_id !== "string" || !this.access(connection, shared_id)) continue
        subscriptions.add(name({ type, shared_id }))
      } else if (ownChannels.has(type) && connection.user !== VISITOR) {
        // Whatever else stands there would be kept as long as the line is open.
        subscriptions.add(name({ type }))
      }
    }
  }

  /** `author` is the page that made the change and knows of it. */
  publish(effects: Effects, author: string | undefined): void {
    if (!this.#channels.size) return
    this.#dismissVisitors(effects)
    for (const user of effects.documents) this.#tell({ type: "OWNER_DOCUMENT_UPDATE" }, author, user)
    for (const user of effects.accounts) this.#tell({ type: "ACCOUNT_UPDATE" }, author, user)
    for (const { user, changes } of effects.readStates) {
      this.#tell({ type: "READ_STATE_UPDATED" }, author, user, { data: changes })
    }
    for (const { user, share } of effects.lostShares) {
      this.#tell({ type: "DOCUMENT_UNSHARED" }, undefined, user, {}, { shared_id: share })
    }
    void this.#tellFollowers(effects, author)
  }

  /** One edit may lie in a thousand lists, and each of them be open in a hundred windows. */
  async #tellFollowers({ shares, documents, alsoForAuthor }: Effects, author: string | undefined) {
    const [document = VISITOR] = documents
    let looks = 0
    for (const share of shares) {
      if (looks > mostLooks) {
        await this.pause(document)
        looks = 0
      }
      looks += this.#channels.size
      this.#tell({ type: "EMBED_DOCUMENT_UPDATE", shared_id: share }, alsoForAuthor.has(share) ? undefined : author)
    }
  }

  endSession(sessionHash: string): void {
    this.#closeWhere(connection => connection.sessionHash === sessionHash)
  }

  endOtherSessions(user: UserId, keptHash?: string): void {
    this.#closeWhere(connection => connection.user === user && connection.sessionHash !== keptHash)
  }

  close(): void {
    this.#closeWhere(() => true)
  }

  /** A visitor's line ends with the token, also when another token has taken its place at the same level. */
  #dismissVisitors({ shares, lostShares }: Effects) {
    for (const connection of this.#channels.keys()) {
      const shared_id = connection.visitedShare
      if (!shared_id || !(shares.has(shared_id) || lostShares.some(({ share }) => share === shared_id))) continue
      if (this.access(connection, shared_id)) continue
      connection.send(signalText({ type: "DOCUMENT_UNSHARED" }, { shared_id }))
      this.#channels.delete(connection)
      connection.close()
    }
  }

  #closeWhere(test: (connection: SignalConnection) => boolean) {
    for (const connection of [...this.#channels.keys()]) {
      if (!test(connection)) continue
      this.#channels.delete(connection)
      connection.close()
    }
  }

  #tell(channel: Channel, author: string | undefined, user?: UserId, more: object = {}, beside: object = {}) {
    const text = signalText({ ...channel, ...more }, beside)
    const wanted = name(channel)
    for (const [connection, channels] of this.#channels) {
      if (!channels.has(wanted) || connection.client === author) continue
      if (user !== undefined && connection.user !== user) continue
      // Users who have lost a share since they subscribed hear no more of it.
      if (channel.shared_id && !this.access(connection, channel.shared_id)) continue
      connection.send(text)
    }
  }
}

/** How many lines are looked at before others have their turn. */
const mostLooks = 2000
const mostChannels = 10_000
const mostLines = 100
const ownChannels = new Set(["OWNER_DOCUMENT_UPDATE", "ACCOUNT_UPDATE", "READ_STATE_UPDATED", "DOCUMENT_UNSHARED"])

const signalText = (channel: object, beside: object) =>
  JSON.stringify({ type: "signal.entity.updated", ...beside, channel })

const name = ({ type, shared_id }: Channel) => (shared_id ? `${type} ${shared_id}` : type)
