import { rulesOf, type Style } from "./style-record"
import { StyleSheet } from "./style-sheet"

const sheet = new StyleSheet("global")

/** Puts page-wide rules for a selector. The latest call for a selector wins, also when it repeats an earlier one. */
export function putGlobalStyle(selector: string, record: Style): void {
  for (const rule of rulesOf(selector, record)) sheet.putLast(rule)
}
