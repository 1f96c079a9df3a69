import { platformFlags } from "../platform/flags"
import { pageGlobals } from "../platform/page-globals"
import { BUILD_DATE } from "../util/build"
import { LINK_TOKEN_HEADER } from "../util/link-token"
import { ServerUrl } from "../util/server-url"
import { EnvoyRequest } from "./envoy-request"
import { HTTPError, NetworkError } from "./errors"
import { requestPipeline } from "./request-pipeline"
import { crosscheckFields, getSessionToken } from "./session"

export interface AjaxOptions {
  method?: string
  body?: URLSearchParams | FormData | Blob
  signal?: AbortSignal
  /** Names the screen that asks. */
  beacon?: string
  /** Milliseconds until the reply's head must have come, 30,000 by default. With 0 it may take for ever. */
  timeout?: number
  /** A small form still reaches the service when the page ends. */
  keepalive?: boolean
  /** Gives back the platform's response, whatever its status. */
  rawResponse?: boolean
}

const USUAL_TIMEOUT = 30_000

type OnHeaders = (headers: Record<string, string>) => void

/**
 * Every request of the page. Paths of the service start with "/". The answer is the parsed reply; failures are
 * `NetworkError` (no reply) and `HTTPError` (a reply that refuses). Nothing is asked twice: that is up to the caller.
 */
export function ajax(
  url: string,
  options: AjaxOptions & { rawResponse: true },
  onHeaders?: OnHeaders,
): Promise<Response>
export function ajax<T = any>(url: string, options?: AjaxOptions, onHeaders?: OnHeaders): Promise<T>
export async function ajax(url: string, options: AjaxOptions = {}, onHeaders?: OnHeaders): Promise<unknown> {
  const request = await requestPipeline.pipe.run({
    url,
    method: options.method ?? "GET",
    body: options.body,
    headers: { ...(options.beacon && { PL_BEACON: options.beacon }), PL_BUILD_DATE: BUILD_DATE },
    signal: options.signal,
  })

  const isServicePath = request.url.startsWith("/")
  const fields = Object.entries(crosscheckFields())
  if (fields.length && isServicePath && request.method !== "GET" && isForm(request.body)) {
    const body = new URLSearchParams(request.body)
    if (!body.has("crosscheck_user_id")) for (const [name, value] of fields) body.append(name, value)
    request.body = body
  }
  if (isServicePath && pageGlobals.LINK_TOKEN) request.headers[LINK_TOKEN_HEADER] = pageGlobals.LINK_TOKEN
  const address = isServicePath ? ServerUrl.expand(request.url) : request.url
  if (platformFlags.nativeIOS || platformFlags.nativeAndroid) request.headers.PLSessionToken = getSessionToken() ?? ""

  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = options.timeout ?? (request.signal ? 0 : USUAL_TIMEOUT)
  if (timeout) {
    const controller = new AbortController()
    request.signal = request.signal ? AbortSignal.any([request.signal, controller.signal]) : controller.signal
    timer = setTimeout(() => controller.abort(), timeout)
  }

  let response: Response
  try {
    response = await EnvoyRequest.send(
      address,
      {
        method: request.method,
        body: request.body,
        headers: { Accept: "application/json", "X-Requested-With": "XMLHttpRequest", ...request.headers },
        signal: request.signal,
        keepalive: options.keepalive,
      },
      // The time-out covers the wait for the head. A large body may take as long as it needs.
      { onHead: () => clearTimeout(timer), untouched: options.rawResponse },
    )
  } catch (error) {
    // By name: the error may come from another realm than this code.
    const { name } = error as Error
    if (name === "TypeError") throw new NetworkError(error)
    if (name === "AbortError") throw new NetworkError(error, "The request took too long")
    throw error
  } finally {
    clearTimeout(timer)
  }

  onHeaders?.(Object.fromEntries(response.headers.entries()))
  return options.rawResponse ? response : parse(response, address, url)
}

function isForm(body: AjaxOptions["body"]): body is URLSearchParams | undefined {
  return !body || body instanceof URLSearchParams
}

async function parse(response: Response, address: string, url: string): Promise<unknown> {
  const { ok, status } = response
  let text: string
  try {
    text = await EnvoyRequest.textOf(response)
  } catch {
    if (ok) throw new Error(`[ajax] error reading response body from ${address}`)
    throw new HTTPError(address, status, `[ajax] error ${status} on ${address} (no body)`)
  }
  if (!ok) throw new HTTPError(address, status, `[ajax] error ${status} on ${address}: ${text}`, text)
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(`[ajax] ${error} parsing JSON response from ${url}: ${text}`)
  }
}
