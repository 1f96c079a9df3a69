const PAUSE = 1_000

let lastKeyAt = Number.NEGATIVE_INFINITY
globalThis.document?.addEventListener("keydown", () => void (lastKeyAt = performance.now()), true)

/**
 * Resolves when nobody has pressed a key for a moment. A dialog that nobody asked for waits for this: it takes the
 * keyboard, and the rest of the sentence would be lost in it.
 */
export async function pauseInTyping(): Promise<void> {
  for (let wait = nextWait(); wait > 0; wait = nextWait()) await new Promise(resolve => setTimeout(resolve, wait))
}

const nextWait = () => lastKeyAt + PAUSE - performance.now()
