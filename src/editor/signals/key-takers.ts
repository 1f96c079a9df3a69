import { useEffect } from "react"

/** A list of things that a key asks first, each while its component is shown. */
function createKeyTakers<M extends string>(method: M) {
  type Taker = { [K in M]: () => unknown }
  const takers: Taker[] = []
  return {
    takers,

    use(taker: Taker): void {
      useEffect(() => {
        takers.push(taker)
        return () => {
          const index = takers.indexOf(taker)
          if (index >= 0) takers.splice(index, 1)
        }
      })
    },

    /** Asks every one of them. True when at least one took the key. */
    ask(): boolean {
      return [...takers].map(taker => taker[method]()).includes(true)
    },
  }
}

const dismissers = createKeyTakers("dismiss")
const executors = createKeyTakers("execute")

/** Asked first when Escape is pressed. */
export const Dismissers = { dismissers: dismissers.takers, use: dismissers.use, dismiss: dismissers.ask }

/** Asked first when Tab is pressed. */
export const Executors = { executors: executors.takers, use: executors.use, execute: executors.ask }
