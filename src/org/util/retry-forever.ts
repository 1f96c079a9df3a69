const FIRST_WAIT = 5_000
const LONGEST_WAIT = 600_000

/** Repeats an action until it succeeds, with waits of 5, 10, 20 … seconds, at most 10 minutes. */
export async function retryForever<T>(action: () => Promise<T>, onFailure: (error: unknown) => void): Promise<T> {
  for (let wait = FIRST_WAIT; ; wait = Math.min(2 * wait, LONGEST_WAIT)) {
    try {
      return await action()
    } catch (error) {
      onFailure(error)
    }
    await new Promise(resolve => setTimeout(resolve, wait))
  }
}
