import { useEffect } from "react"
import { enlist } from "./responders"

interface Dismisser {
  dismiss(): unknown
}

interface Executor {
  execute(): unknown
}

const dismissers: Dismisser[] = []
const executors: Executor[] = []

/** Asked first when Escape is pressed, each while its component is shown. */
export const Dismissers = {
  dismissers,
  use: (dismisser: Dismisser): void => useEffect(() => enlist(dismissers, dismisser)),
  /** Asks every one of them. True when at least one took the key. */
  dismiss: (): boolean => [...dismissers].map(each => each.dismiss()).includes(true),
}

/** The same for Tab. */
export const Executors = {
  executors,
  use: (executor: Executor): void => useEffect(() => enlist(executors, executor)),
  execute: (): boolean => [...executors].map(each => each.execute()).includes(true),
}
