import type { Context } from "hono"
import { Refusal } from "./refusal"

export type Form = Record<string, string>

export interface Body {
  form: Form
  /** What a request with a JSON body holds. */
  json: unknown
}

export const noBody: Body = { form: {}, json: undefined }

/** In bytes, where a route doesn't ask for more. */
export const usualBody = 2 ** 20
const mostFields = 1000
/** A list of a million numbers fits into the usual body, and checking them one by one would keep everybody waiting. */
const usualValues = 100_000

export async function readBody(c: Context, largest: number): Promise<Body> {
  try {
    return await parseBody(c, largest)
  } catch (error) {
    // It was cut off on its way, or isn't what its type says.
    throw error instanceof Refusal ? error : new Refusal(400)
  }
}

async function parseBody(c: Context, largest: number): Promise<Body> {
  const type = c.req.header("content-type") ?? ""
  const isForm = !/^(multipart\/form-data|application\/json)/.test(type)
  const bytes = await readBytes(c, isForm ? largest : Math.min(largest, usualBody))
  if (isForm) return { form: decodedForm(bytes), json: undefined }
  if (type.startsWith("application/json")) return { form: Object.create(null), json: parseJson(bytes.toString()) }

  if (hasMore(bytes, "\r\n--", mostFields)) throw new Refusal(400)
  const form: Form = Object.create(null)
  const data = await new Response(bytes, { headers: { "content-type": type } }).formData()
  for (const [name, value] of data) if (typeof value === "string") form[name] = value
  return { form, json: undefined }
}

/** A body that tells its length is read at once; others are counted while they come. */
async function readBytes(c: Context, largest: number): Promise<Buffer<ArrayBuffer>> {
  const length = c.req.header("content-length")
  if (length !== undefined) {
    if (Number(length) > largest) throw new Refusal(413)
    return Buffer.from(await c.req.arrayBuffer())
  }
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of c.req.raw.body ?? []) {
    size += part.length
    if (size > largest) throw new Refusal(413)
    parts.push(part)
  }
  return Buffer.concat(parts)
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
