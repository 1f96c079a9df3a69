import { randomBytes } from "./random-id"

/** A new item id: 32 random hexadecimal digits, grouped like a UUID but without its version and variant bits. */
export function generateGuid(): string {
  let digits = ""
  for (const byte of randomBytes(16)) digits += (byte + 256).toString(16).slice(1)
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-")
}

/**
 * An id for a copy of an item: every device that copies the same text gives it the same one, and so does whoever copies
 * the copy.
 */
export function guidOfCopy(id: string, text: string): string {
  // A root may be called "None".
  const kept = id.length === 36 ? id.slice(8, 24) : "-0000-0000-0000-"
  const digits = [0x85ebca6b, 0xc2b2ae35, 0x9e3779b1].map(factor => digest(kept + text, factor)).join("")
  return digits.slice(0, 8) + kept + digits.slice(8, 20)
}

function digest(text: string, factor: number): string {
  let sum = factor
  for (let place = 0; place < text.length; place++) {
    sum = Math.imul(sum ^ text.charCodeAt(place), factor)
    sum ^= sum >>> 15
  }
  return (sum >>> 0).toString(16).padStart(8, "0")
}
