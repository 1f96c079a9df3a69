/** No reply: no connection, refused, or it took too long. */
export class NetworkError extends Error {
  override readonly name = "NetworkError"

  constructor(cause: unknown, message?: string) {
    super(message ?? (cause as Error | undefined)?.message ?? String(cause), { cause })
    try {
      const { stack } = cause as Error
      if (stack) this.stack = stack
    } catch {
      // The stack only helps reading the report.
    }
  }
}

/** A reply with a status outside 200 to 299. */
export class HTTPError extends Error {
  override readonly name = "HTTPError"
  /** The reply, when it is JSON. */
  readonly body?: any

  constructor(
    readonly url: string,
    readonly status: number,
    message: string,
    bodyText?: string,
  ) {
    super(message)
    if (!bodyText) return
    try {
      this.body = JSON.parse(bodyText)
    } catch {
      // A page of text from some server in between: the message holds it.
    }
  }
}

/** The service answers pages at its own address only. Trying again wouldn't help. */
export function explainWrongAddress(error: unknown): string | undefined {
  if (!(error instanceof HTTPError) || error.body?.error !== "wrong_address") return undefined
  const { address } = error.body
  return `Please open Plorin at ${address}. If it is to answer at ${location.origin}, set PLORIN_ADDRESS to that.`
}
