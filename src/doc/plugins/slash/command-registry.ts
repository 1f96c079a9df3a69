import { ioc } from "../../../metal/registries"
import type { SlashCommand, SlashContext } from "../../layouts"

export type SlashKey = `slash.commands:${string}`

export class SlashCommandRegistry {
  execute(key: SlashKey, context: SlashContext): void {
    ioc(key).execute(context)
  }

  /** The term's characters occur in the label or an alias in their order, the first of them at the edge of a word. */
  test({ label, aliases = [] }: Pick<SlashCommand, "label" | "aliases">, term: string): boolean {
    if (/^\s/.test(term)) return false
    const wanted = term.toLowerCase()
    return [label, ...aliases].some(text => holdsInOrder(text.toLowerCase(), wanted))
  }
}

function holdsInOrder(text: string, term: string): boolean {
  let at = [...text.matchAll(/\b/g)].find(({ index }) => text[index] === term[0])?.index ?? -1
  for (let place = 1; place < term.length && at >= 0; place++) at = text.indexOf(term[place]!, at + 1)
  return at >= 0
}
