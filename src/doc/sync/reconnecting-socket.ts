const openingTimeInMs = 10_000
const firstDelayInMs = 1_000
const longestDelayInMs = 7_200_000

interface SocketHandlers {
  open(): void
  close(): void
  message(text: string): void
}

/** A WebSocket that connects again whenever it is cut off, after longer and longer waits. */
export class ReconnectingSocket {
  private socket: WebSocket | undefined
  private timer: ReturnType<typeof setTimeout> | undefined
  private delay = firstDelayInMs
  /** No other socket opens before. Some proxies open each one and cut it off at once, though all else gets through. */
  private restsUntil = 0
  private readonly onOnline = () => this.reconnect()

  constructor(
    private readonly address: string,
    private readonly handlers: SocketHandlers,
    private readonly protocol?: string,
  ) {
    globalThis.addEventListener?.("online", this.onOnline)
    this.connect()
  }

  get isOpen(): boolean {
    return this.socket?.readyState === 1
  }

  send(text: string): void {
    this.socket?.send(text)
  }

  /** Connects now instead of after the wait. */
  reconnect(): void {
    if (this.isOpen || performance.now() < this.restsUntil) return
    this.delay = firstDelayInMs
    this.drop()
    this.connect()
  }

  close(): void {
    globalThis.removeEventListener?.("online", this.onOnline)
    this.drop()
  }

  private connect() {
    const socket = openSocket(this.address, this.protocol)
    this.socket = socket
    const onCut = () => {
      // A socket that was given up may still tell of its end.
      if (socket !== this.socket) return
      this.drop()
      this.handlers.close()
      this.timer = setTimeout(() => this.connect(), Math.max(this.delay, this.restsUntil - performance.now()))
      this.delay = Math.min(this.delay * 2, longestDelayInMs)
    }
    // One that is refused has its ten seconds too: the poll that follows would, on success, try again without a pause.
    this.timer = setTimeout(onCut, openingTimeInMs)
    socket?.addEventListener("open", () => {
      if (socket !== this.socket) return
      socket.addEventListener("close", onCut)
      clearTimeout(this.timer)
      this.delay = firstDelayInMs
      this.restsUntil = performance.now() + openingTimeInMs
      this.handlers.open()
    })
    socket?.addEventListener("message", ({ data }) => {
      if (socket === this.socket) this.handlers.message(String(data))
    })
    // Without a listener some platforms end the program.
    socket?.addEventListener("error", () => {})
  }

  private drop() {
    clearTimeout(this.timer)
    const { socket } = this
    this.socket = undefined
    socket?.close()
  }
}

/** Where a policy refuses sockets, some browsers throw. That is as good as one that never opens. */
function openSocket(address: string, protocol?: string): WebSocket | undefined {
  try {
    return new globalThis.WebSocket(address, protocol)
  } catch {
    return undefined
  }
}
