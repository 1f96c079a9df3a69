// In milliseconds.
const PAUSE = 1_000
/** In milliseconds: after a shorter pause, the user is still thinking of the next word. */
const THINKING = 3_000

let acts = 0
let lastTypedAt = Number.NEGATIVE_INFINITY
let lastPressedAt = Number.NEGATIVE_INFINITY
let typedIn: Element | undefined
/** Text that comes while a key is down belongs to the same act. */
let isKeyDown = false

/**
 * How often the user has acted so far: by a key, a press, or text that comes without a key, as from dictation. Whoever
 * has waited learns from it whether the page is still as the user left it.
 */
export const countUserActs = (): number => acts

/**
 * Whether the user acted last by a key, not by the mouse or a finger. The current event is asked first: a sheet stops the
 * keys that it takes before they are noted here.
 */
export const isByKey = (): boolean => window.event?.type === "keydown" || lastTypedAt > lastPressedAt

/** Whether the user typed less than `longestPause` ago, and his text still stands open for more. */
export function isWriting(longestPause = THINKING): boolean {
  const isInText = document.activeElement?.matches(TEXTS) ?? false
  return isInText && typedIn?.isConnected === true && performance.now() - lastTypedAt < longestPause
}

/** Call this when the user asks for something that may take the caret: from now on he counts as not writing. */
export function endWriting(): void {
  typedIn = undefined
}

/**
 * Resolves when nobody has typed for a moment. A dialog that nobody asked for waits for this: it takes the keyboard, and
 * the rest of the sentence would be lost in it.
 */
export async function whenTypingPauses(): Promise<void> {
  const left = () => lastTypedAt + PAUSE - performance.now()
  for (let wait = left(); wait > 0; wait = left()) await new Promise(resolve => setTimeout(resolve, wait))
}

const TEXTS = ".content, input, textarea"
const MODIFIER = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock)$/

function noteTyping({ target }: Event) {
  lastTypedAt = performance.now()
  typedIn = (target instanceof Element && target.closest(TEXTS)) || undefined
}

// On the document, which hears a key after the window: if it ends a movement there, it isn't counted as an act yet.
const listen = <T extends Event>(type: string, note: (event: T) => void) =>
  globalThis.document?.addEventListener(type, event => event.isTrusted && note(event as T), true)

listen<KeyboardEvent>("keydown", event => {
  // Held down, they repeat.
  if (MODIFIER.test(event.key)) return
  acts += 1
  isKeyDown = true
  noteTyping(event)
})
listen("keyup", () => {
  isKeyDown = false
})
listen("pointerdown", () => {
  acts += 1
  lastPressedAt = performance.now()
  isKeyDown = false
})
listen("beforeinput", event => {
  if (!isKeyDown) acts += 1
  noteTyping(event)
})
