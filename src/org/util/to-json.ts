/**
 * `JSON.stringify` for outlines: that one runs out of stack a few thousand levels down, and then a deep outline could
 * not be kept at all. Reading has no such limit.
 */
export function toJson(value: unknown): string {
  try {
    return JSON.stringify(value)
  } catch {
    return toJsonStepwise(value)
  }
}

function toJsonStepwise(root: unknown): string {
  const output: string[] = []
  // What is still to be written, the next piece last. Texts go out as they are.
  const waiting: (string | { value: unknown })[] = [{ value: root }]
  while (waiting.length > 0) {
    const piece = waiting.pop()!
    if (typeof piece === "string") {
      output.push(piece)
      continue
    }
    const { value } = piece
    if (typeof value !== "object" || value === null || "toJSON" in value) {
      output.push(JSON.stringify(value) ?? "null")
    } else if (Array.isArray(value)) {
      output.push("[")
      waiting.push("]")
      for (let index = value.length - 1; index >= 0; index--) {
        waiting.push({ value: value[index] })
        if (index > 0) waiting.push(",")
      }
    } else {
      const entries = Object.entries(value).filter(([, member]) => member !== undefined)
      output.push("{")
      waiting.push("}")
      for (let index = entries.length - 1; index >= 0; index--) {
        const [key, member] = entries[index]!
        waiting.push({ value: member }, `${index > 0 ? "," : ""}${JSON.stringify(key)}:`)
      }
    }
  }
  return output.join("")
}
