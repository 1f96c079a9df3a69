import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { SignalClient } from "./signal-client"

class FakeSocket extends EventTarget {
  static all: FakeSocket[] = []
  readyState = 0
  readonly sent: unknown[] = []

  constructor(readonly url: string) {
    super()
    FakeSocket.all.push(this)
  }
  send(text: string) {
    this.sent.push(JSON.parse(text).channels)
  }
  close() {
    this.end()
  }
  open() {
    this.readyState = 1
    this.dispatchEvent(new Event("open"))
  }
  end() {
    this.readyState = 3
    this.dispatchEvent(new Event("close"))
  }
  hear(message: unknown) {
    this.dispatchEvent(new MessageEvent("message", { data: message }))
  }
}

const handlers = {
  onConnect: vi.fn(),
  onReconnect: vi.fn(),
  onDisconnect: vi.fn(),
  onDocumentUpdated: vi.fn(),
  onEmbeddedDocumentUpdated: vi.fn(),
  onAccountUpdated: vi.fn(),
  onReadStateUpdated: vi.fn(),
  onDocumentUnshared: vi.fn(),
}
let client: SignalClient
const socket = () => FakeSocket.all.at(-1)!

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.stubGlobal("WebSocket", FakeSocket)
  FakeSocket.all = []
  client = new SignalClient()
})
afterEach(() => {
  client.close()
  vi.useRealTimers()
})

test("subscriptions are sent at every opening, also those made before and meanwhile", () => {
  client.subscribe([{ type: "A" }])
  client.connect("me", handlers)
  expect([socket().url, client.isOpen()]).toEqual([expect.stringContaining("/ws/signal/me/"), false])
  socket().open()
  client.subscribe([{ type: "B" }])
  expect(socket().sent).toEqual([[{ type: "A" }], [{ type: "B" }]])
  expect([handlers.onConnect.mock.calls.length, handlers.onReconnect.mock.calls.length]).toEqual([1, 0])

  vi.advanceTimersByTime(10_000)
  socket().end()
  vi.advanceTimersByTime(1_000)
  socket().open()
  expect(socket().sent).toEqual([[{ type: "A" }], [{ type: "B" }]])
  expect([handlers.onConnect.mock.calls.length, handlers.onReconnect.mock.calls.length]).toEqual([1, 1])
})

test("waits longer and longer for a service that is away, and not at all once it has answered otherwise", () => {
  client.connect("me", handlers)
  for (const wait of [1_000, 2_000, 4_000]) {
    const count = FakeSocket.all.length
    socket().end()
    vi.advanceTimersByTime(10_000 + wait - 1)
    expect(FakeSocket.all).toHaveLength(count)
    vi.advanceTimersByTime(1)
    expect(FakeSocket.all).toHaveLength(count + 1)
  }
  // An attempt that doesn't open is given up.
  vi.advanceTimersByTime(10_000 + 8_000)
  expect(FakeSocket.all).toHaveLength(5)
  socket().end()
  client.reconnect()
  expect(FakeSocket.all).toHaveLength(6)
})

test.each([
  [
    "throws",
    () => {
      throw new Error("The operation is insecure.")
    },
  ],
  ["ends at once", () => queueMicrotask(() => socket().end())],
  [
    "opens and ends at once",
    () =>
      queueMicrotask(() => {
        socket().open()
        socket().end()
      }),
  ],
])("where a new socket %s, the page asks every ten seconds", async (_, refuse) => {
  vi.stubGlobal(
    "WebSocket",
    class extends FakeSocket {
      constructor(url: string) {
        super(url)
        refuse()
      }
    },
  )
  // Each time the service answers.
  const onDisconnect = () => void setTimeout(() => client.reconnect())
  client.connect("me", { ...handlers, onDisconnect })
  await vi.advanceTimersByTimeAsync(30_500)
  expect(FakeSocket.all).toHaveLength(4)
})

test("tells each signal to its handler, and nothing of what it doesn't know", () => {
  client.connect("me", handlers)
  socket().open()
  const signal = (channel: object, more = {}) =>
    socket().hear(JSON.stringify({ type: "signal.entity.updated", channel, ...more }))
  signal({ type: "OWNER_DOCUMENT_UPDATE" })
  signal({ type: "EMBED_DOCUMENT_UPDATE", shared_id: "S" })
  signal({ type: "ACCOUNT_UPDATE" })
  signal({ type: "READ_STATE_UPDATED", data: { a: 1 } })
  signal({ type: "DOCUMENT_UNSHARED" }, { shared_id: "T" })
  const calls = () => Object.values(handlers).flatMap(handler => handler.mock.calls)
  expect(calls()).toEqual([[client], [], ["S"], [], [{ a: 1 }], ["T"]])

  signal({ type: "OTHER" })
  socket().hear("{")
  socket().hear(JSON.stringify({ type: "other", channel: { type: "ACCOUNT_UPDATE" } }))
  expect(calls()).toHaveLength(6)
})
