import { readElements } from "../../rules/read-elements"
import { AttrString } from "../attr-string"
import { type Inherited, TextCollector } from "./collect-text"

export interface ReadResult {
  string: AttrString
  /** The markup could not be read and stands as plain text instead, so that nothing of it is lost. */
  failed: boolean
}

/** Reads the stored form of a name or note. Text without markup costs next to nothing. */
export function readMarkup(markup: string): ReadResult {
  if (isPlainMarkup(markup)) return { string: new AttrString(markup), failed: false }
  const collector = new TextCollector()
  const failed = !readElements<Inherited>(markup, {}, collector)
  return { string: failed ? new AttrString(markup) : collector.finish(), failed }
}

export const isPlainMarkup = (markup: string): boolean => !markup.includes("<") && !markup.includes("&")
