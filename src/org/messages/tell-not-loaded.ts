import { ioc } from "../../metal/registries"
import { ajax } from "../envoy"
import { reportLog } from "../errors/report"

/**
 * Tells the user what helps when a screen that isn't part of the start couldn't be loaded. After an update the service no
 * longer has the files of a page that is still open: only a new page finds its screens.
 */
export async function tellNotLoaded(screen: string, error: unknown): Promise<void> {
  reportLog(error)
  const remedy = await ajax("/ping").then(
    () => "reload the page",
    () => "check your connection and try again",
  )
  ioc.maybe("messages")?.failure(`${screen} could not be loaded. Please ${remedy}.`)
}
