import type { IncomingMessage } from "node:http"
import { Readable } from "node:stream"
import type { Context } from "hono"
import { Refusal } from "./refusal"

export type Form = Record<string, string>

export interface Body {
  form: Form
  /** What a request with a JSON body holds. */
  json: unknown
}

/** Answers the body once it is called for: taking a large one apart takes time from everybody. */
export type WaitingBody = () => Body | Promise<Body>

export const withoutBody: WaitingBody = () => ({ form: {}, json: undefined })

/** In bytes, where a route doesn't ask for more. */
export const usualBody = 2 ** 20
const mostFields = 1000
/** A list of a million numbers fits into the usual body, and checking them one by one would keep everybody waiting. */
const usualValues = 100_000

/** `hold` hears of all bytes before they are kept. */
export async function receiveBody(c: Context, largest: number, hold = (_bytes: number) => {}): Promise<WaitingBody> {
  const type = c.req.header("content-type") ?? ""
  const isForm = !/^(multipart\/form-data|application\/json)/.test(type)
  const bytes = await readBytes(c, isForm ? largest : Math.min(largest, usualBody), hold).catch(orRefusal)
  if (isForm) return () => ({ form: decodedForm(bytes), json: undefined })
  if (type.startsWith("application/json")) {
    return () => ({ form: Object.create(null), json: parseJson(bytes.toString()) })
  }
  return () => partsOf(bytes, type).catch(orRefusal)
}

/** The body was cut off on its way, or isn't what its type says. */
function orRefusal(error: unknown): never {
  throw error instanceof Refusal ? error : new Refusal(400)
}

async function partsOf(bytes: Buffer<ArrayBuffer>, type: string): Promise<Body> {
  if (hasMore(bytes, "\r\n--", mostFields)) throw new Refusal(400)
  const form: Form = Object.create(null)
  const data = await new Response(bytes, { headers: { "content-type": type } }).formData()
  for (const [name, value] of data) if (typeof value === "string") form[name] = value
  return { form, json: undefined }
}

/** A body that tells its length is read at once; others are counted while they come. */
async function readBytes(c: Context, largest: number, hold: (bytes: number) => void): Promise<Buffer<ArrayBuffer>> {
  const length = Number(c.req.header("content-length"))
  if (length > largest) throw new Refusal(413)
  if (length <= usualBody) {
    hold(length)
    return Buffer.from(await c.req.arrayBuffer())
  }
  if (length) return readLarge(c, length, hold)
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of c.req.raw.body ?? []) {
    size += part.length
    if (size > largest) throw new Refusal(413)
    hold(part.length)
    parts.push(part)
  }
  return Buffer.concat(parts)
}

/** Each part goes right to its place: to put a hundred megabytes together in the end would take a second. */
async function readLarge(c: Context, length: number, hold: (bytes: number) => void): Promise<Buffer<ArrayBuffer>> {
  const bytes = Buffer.allocUnsafeSlow(length)
  let size = 0
  for await (const part of bodyOf(c)) {
    hold(part.length)
    bytes.set(part, size)
    size += part.length
  }
  return bytes.subarray(0, size)
}

/** Node's own stream where there is one: the web stream around it copies every chunk. */
export function bodyOf(c: Context): AsyncIterable<Uint8Array> {
  const { incoming } = (c.env ?? {}) as { incoming?: IncomingMessage }
  return incoming ?? c.req.raw.body ?? Readable.from([])
}

function hasMore(bytes: Buffer, text: string, most: number): boolean {
  let at = -text.length
  for (let found = 0; found <= most; found++) {
    at = bytes.indexOf(text, at + text.length)
    if (at < 0) return false
  }
  return true
}

/** Reads like `URLSearchParams`, which takes many seconds for megabytes of text with its blanks as pluses. */
function decodedForm(bytes: Buffer): Form {
  if (hasMore(bytes, "&", mostFields)) throw new Refusal(400)
  const form: Form = Object.create(null)
  for (let start = 0; start < bytes.length; ) {
    const next = bytes.indexOf("&", start)
    const end = next < 0 ? bytes.length : next
    const sign = bytes.subarray(start, end).indexOf("=")
    const nameEnd = sign < 0 ? end : start + sign
    if (end > start) form[decoded(bytes.subarray(start, nameEnd))] = decoded(bytes.subarray(nameEnd + 1, end))
    start = end + 1
  }
  return form
}

const [plus, percent, blank] = [..."+% "].map(character => character.charCodeAt(0)) as [number, number, number]

/** Writes over `bytes`: a second copy of a large push would cost as much memory again. */
function decoded(bytes: Buffer): string {
  let length = 0
  for (let at = 0; at < bytes.length; at++) {
    let byte = bytes[at]!
    if (byte === plus) byte = blank
    else if (byte === percent) {
      const [high, low] = [hexValues[bytes[at + 1]!]!, hexValues[bytes[at + 2]!]!]
      if (high >= 0 && low >= 0) {
        byte = high * 16 + low
        at += 2
      }
    }
    bytes[length++] = byte
  }
  return bytes.toString("utf8", 0, length)
}

const hexValues = Array.from({ length: 256 }, (_, code) =>
  "0123456789abcdef".indexOf(String.fromCharCode(code).toLowerCase()),
)

/** A field that holds JSON. */
export function parseJson(text: string, mostValues = usualValues): unknown {
  if (holdsMoreValues(text, mostValues)) throw new Refusal(413)
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(400)
  }
}

/** Counted before it is read: a few megabytes of "[],[],…" would fill the memory. */
export function holdsMoreValues(json: string, most: number): boolean {
  let values = 1
  let isInText = false
  for (let at = 0; at < json.length; at++) {
    switch (json.charCodeAt(at)) {
      case 0x22: // "
        isInText = !isInText
        break
      case 0x5c: // \
        at++
        break
      case 0x2c: // ,
      case 0x5b: // [
      case 0x7b: // {
        if (!isInText && ++values > most) return true
    }
  }
  return false
}
