export interface EnvoyRecord {
  url: string
  method: string
  body?: URLSearchParams | FormData | Blob
  headers: Record<string, string>
  signal?: AbortSignal
}

type Next = (request: EnvoyRecord) => EnvoyRecord | Promise<EnvoyRecord>
type Handler = (request: EnvoyRecord, next: Next) => EnvoyRecord | Promise<EnvoyRecord>
export type Middleware = Handler | { handle: Handler }

/** Features that rewrite requests, in order. One that doesn't call `next` ends the chain with its own request. */
export class RequestPipe {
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
