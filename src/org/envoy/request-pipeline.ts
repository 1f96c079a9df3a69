import { platformFlags } from "../platform/flags"
import { Captcha } from "./captcha"

export interface TransportOptions {
  method: string
  headers: Record<string, string>
  body?: URLSearchParams | FormData | Blob
  signal?: AbortSignal
  keepalive?: boolean
}

interface Transport {
  send(url: string, options: TransportOptions): Promise<Response>
}

/** In bytes. Browsers refuse to keep more than 64 KB alive at once. */
const largestKeptAlive = 60_000

class FetchTransport implements Transport {
  send(url: string, { method, headers, body, signal, keepalive }: TransportOptions): Promise<Response> {
    const isForm = body instanceof URLSearchParams
    const sent = isForm ? body.toString() : body
    return globalThis.fetch(url, {
      method,
      headers: {
        ...headers,
        ...(isForm && { "Content-Type": "application/x-www-form-urlencoded; charset=UTF-8" }),
      },
      body: sent,
      signal,
      keepalive: keepalive && typeof sent === "string" && sent.length < largestKeptAlive,
      credentials: platformFlags.desktopApp ? "include" : "same-origin",
    })
  }
}

interface EnvoyRecord extends TransportOptions {
  url: string
}

type Next = (request: EnvoyRecord) => EnvoyRecord | Promise<EnvoyRecord>
type Handler = (request: EnvoyRecord, next: Next) => EnvoyRecord | Promise<EnvoyRecord>
type Middleware = Handler | { handle: Handler }

/** Features that rewrite requests, in order. One that doesn't call `next` ends the chain with its own request. */
class RequestPipe {
  private readonly middlewares: { handle: Handler }[] = []

  add(middleware: Middleware): void {
    this.middlewares.push(typeof middleware === "function" ? { handle: middleware } : middleware)
  }

  async run(request: EnvoyRecord): Promise<EnvoyRecord> {
    const chain = [...this.middlewares]
    const from =
      (position: number): Next =>
      current =>
        chain[position]?.handle(current, from(position + 1)) ?? current
    return from(0)(request)
  }
}

/** What every request passes through. A platform may replace the transport and the CAPTCHA client. */
export const requestPipeline = {
  pipe: new RequestPipe(),
  config: { captcha: new Captcha(), transport: new FetchTransport() } as {
    captcha: Pick<Captcha, "token" | "preload">
    transport: Transport
  },
  middleware(handler: Middleware): void {
    this.pipe.add(handler)
  },
}
