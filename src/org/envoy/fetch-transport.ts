/*
 * Sends a request with the browser's `fetch`. A form goes out as encoded text with its content
 * type, other bodies as they are.
 */
import { platformFlags } from "../platform/flags"

export interface TransportOptions {
  method: string
  headers: Record<string, string>
  body?: URLSearchParams | FormData | Blob
  signal?: AbortSignal
}

export interface Transport {
  send(url: string, options: TransportOptions): Promise<Response>
}

export class FetchTransport implements Transport {
  send(url: string, { method, headers, body, signal }: TransportOptions): Promise<Response> {
    // An upload gets no content type here: the browser adds one with the boundary between its
    // parts.
    const isForm = body instanceof URLSearchParams
    return globalThis.fetch(url, {
      method,
      headers: isForm
        ? { ...headers, "Content-Type": "application/x-www-form-urlencoded; charset=UTF-8" }
        : { ...headers },
      body: isForm ? body.toString() : body,
      signal,
      credentials: platformFlags.desktopApp ? "include" : "same-origin",
    })
  }
}
