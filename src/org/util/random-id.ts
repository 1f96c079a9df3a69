const characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789"

/**
 * Random letters and digits. Share links open to whoever knows such a text, so it comes from the cryptographic source.
 */
export function generateRandomId(length: number): string {
  let id = ""
  while (id.length < length) {
    for (const byte of randomBytes(length - id.length)) {
      // 248 is the last multiple of 62 in a byte: larger values would favour the first characters.
      if (byte < 248) id += characters[byte % 62]
    }
  }
  return id
}

export function randomBytes(count: number): Uint8Array {
  return globalThis.crypto.getRandomValues(new Uint8Array(count))
}
