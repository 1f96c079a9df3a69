import { randomBytes } from "./random-id"

/** A new item id: 32 random hexadecimal digits, grouped like a UUID but without its version and variant bits. */
export function generateGuid(): string {
  let digits = ""
  for (const byte of randomBytes(16)) digits += (byte + 256).toString(16).slice(1)
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-")
}
