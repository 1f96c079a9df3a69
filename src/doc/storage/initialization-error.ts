/** Stored state that the page can't start from. The start shows it, with all that was not sent yet. */
export class InitializationError extends Error {
  override readonly name = "InitializationError"
}
