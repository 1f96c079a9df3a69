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
    if (this.isOpen) return
    this.delay = firstDelayInMs
    this.drop()
    this.connect()
  }

  close(): void {
    globalThis.removeEventListener?.("online", this.onOnline)
    this.drop()
  }

  private connect() {
    const socket = new globalThis.WebSocket(this.address, this.protocol)
    this.socket = socket
    const onCut = () => {
      // A socket that was given up may still tell of its end.
      if (socket !== this.socket) return
      this.drop()
      this.handlers.close()
      this.timer = setTimeout(() => this.connect(), this.delay)
      this.delay = Math.min(this.delay * 2, longestDelayInMs)
    }
    this.timer = setTimeout(onCut, openingTimeInMs)
    socket.addEventListener("open", () => {
      if (socket !== this.socket) return
      clearTimeout(this.timer)
      this.delay = firstDelayInMs
      this.handlers.open()
    })
    socket.addEventListener("message", ({ data }) => {
      if (socket === this.socket) this.handlers.message(String(data))
    })
    socket.addEventListener("close", onCut)
    // Without a listener some platforms end the program; "close" follows in any case.
    socket.addEventListener("error", () => {})
  }

  private drop() {
    clearTimeout(this.timer)
    const { socket } = this
    this.socket = undefined
    socket?.close()
  }
}
