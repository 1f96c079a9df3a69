const stillness = globalThis.matchMedia?.("(prefers-reduced-motion: reduce)")

/** The user has asked for a page that doesn't move. */
export const wantsStillness = (): boolean => stillness?.matches ?? false

/** For scrolling that the user hasn't done by hand. Browsers animate it whatever the user has asked for. */
export const scrollBehavior = (): ScrollBehavior => (wantsStillness() ? "instant" : "smooth")
