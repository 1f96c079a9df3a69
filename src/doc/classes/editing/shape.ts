import { appConfig } from "../../../metal/registries"
import type { Item } from "../item"

type Fields = Record<string, unknown>

declare module "../../../metal/keys" {
  interface Configuration {
    item: {
      /** What a new item's metadata become after an item whose metadata match the pattern. The first match counts. */
      shape: [pattern: Fields, assignment: Fields][]
    }
  }
}

/** After a heading or a paragraph comes a paragraph, after a to-do a to-do. */
export const shapeAfter = (item: Item): Fields | undefined =>
  appConfig("item")?.shape.find(([pattern]) => matches(item.metadata, pattern))?.[1]

export function shape(item: Item, newItem: Item): void {
  const fields = shapeAfter(item)
  if (fields) newItem.setMetadata(draft => Object.assign(draft, fields))
}

function matches(values: unknown, pattern: unknown): boolean {
  if (typeof pattern !== "object" || pattern === null) return values === pattern
  if (typeof values !== "object" || values === null) return false
  return Object.entries(pattern).every(([key, part]) => matches((values as Fields)[key], part))
}
