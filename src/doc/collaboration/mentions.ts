import type { Item } from "../classes/item"
import { getMainProjectTreeIfReady } from "../lookups/open-trees"
import { escapeMarkupAttribute } from "../text/markup/escape-text"
import type { ProjectTree } from "../trees/project-tree"
import { type FeatureTs, featureTime } from "./feature-time"

declare module "../../metal/keys" {
  interface Services {
    "mention:parser": MentionParser
  }
}

/** The attributes of a mention element. Pasted and foreign ones may hold any text. */
export interface MentionData {
  id?: string | null
  by?: string | number | null
  ts?: string | number | null
}

/** "<mentioned id>_<writer's id>" → when it was written. */
export type MentionMap = Record<string, FeatureTs>

export interface Mention {
  id: string
  by: string
  ts: FeatureTs
}

/** The stored form of a mention. */
export function mentionMarkup({ id, by, ts }: MentionData): string {
  if (!id) return ""
  const quoted = (value: MentionData["by"]) => `"${escapeMarkupAttribute(String(value ?? ""))}"`
  return `<mention class="mention" id=${quoted(id)} by=${quoted(by)} ts=${quoted(ts)}> </mention>`
}

/** Makes all well-formed mentions in a name or note those of this writer at this time. */
export function replaceAllInString(markup: string, { by, ts }: { by: number; ts: FeatureTs }): string {
  return markup.replace(
    /<mention class="mention" id="(\d+)" by="\d+" ts="\d+">/g,
    `<mention class="mention" id="$1" by="${by}" ts="${ts}">`,
  )
}

export const hasMentions = (markup: string | null | undefined): boolean => !!markup && /<mention\s/i.test(markup)

/** Lists who is mentioned in items. */
class MentionParser {
  parse(
    name?: string | null,
    note?: string | null,
    tree: ProjectTree | undefined = getMainProjectTreeIfReady(),
  ): MentionMap {
    // Every key holds an underscore between two texts, so none can be a member of `Object.prototype`.
    const map: MentionMap = {}
    for (const [tag] of `${name ?? ""}${note ?? ""}`.matchAll(/<mention\s[^<>]*>/gi)) {
      const [id, by, ts] = ["id", "by", "ts"].map(key => new RegExp(`\\s${key}="([^"]*)"`).exec(tag)?.[1])
      if (isKeyPart(id) && isKeyPart(by)) map[`${id}_${by}`] = toMentionTime(ts, tree)
    }
    return map
  }

  /** The map may come from other people's metadata. */
  toArray(map: unknown, tree?: ProjectTree): Mention[] {
    if (typeof map !== "object" || map === null) return []
    return Object.entries(map).flatMap(([key, ts]) => {
      const [id, by] = key.split("_")
      return id && by ? { id, by, ts: toMentionTime(ts, tree) } : []
    })
  }

  fromItem(item: Item): Mention[] {
    const { name, note, projectTree } = item.toDestination()
    if (!hasMentions(name) && !hasMentions(note)) return []
    return this.toArray(this.parse(name, note, projectTree), projectTree)
  }

  fromTree(item: Item): Mention[] {
    const mentions: Mention[] = []
    item.toSource().forEachItemInSubtree(each => {
      mentions.push(...this.fromItem(each))
      return each.identity.mirroringMetadata !== undefined
    })
    return mentions
  }
}

export const mentionParser = new MentionParser()

const isKeyPart = (text: string | undefined) => !!text && !text.includes("_")

/**
 * Older mentions hold a client timestamp, which shows as a time in the future. So does a fresh one from a device whose
 * clock runs ahead: converting that would put it years away.
 */
function toMentionTime(value: unknown, tree: ProjectTree | undefined): FeatureTs {
  const ts = typeof value === "string" || typeof value === "number" ? Number(value) : 0
  if (!Number.isSafeInteger(ts)) return 0
  if (!tree || ts <= featureTime.toFeatureTimestamp()) return ts
  return Math.min(ts, featureTime.toFeatureTimestamp(tree.clientTimestampToDate(ts)) || ts)
}
