import type { Item } from "../classes/item"
import type { UserId } from "../model/item-record"
import { type FeatureTs, featureTime } from "./feature-time"
import { type MentionMap, mentionParser } from "./mentions"
import { isUnreadSince } from "./read-states"

declare module "../classes/item" {
  interface Metadata {
    changes?: ChangeStamps
  }
}

export interface Stamp {
  by: UserId
  ts: FeatureTs
}

/** Who last edited, moved and completed an item in a shared space, and whom its texts mention. */
interface ChangeStamps {
  et?: Stamp
  /** `from` is the id of the former parent. */
  mv?: Stamp & { from?: string }
  /** Its time is the item's own time of completion. */
  cp?: { by: UserId }
  mn?: MentionMap
}

/** Stamps of other people may hold anything; this is about 300 years. */
const LATEST_TIME = 1e10

/** Something that somebody did to an item, read from the item's stored fields. The item is a destination. */
export class BaseChange {
  static readonly kindName: string = "BaseChange"

  constructor(
    readonly item: Item,
    private readonly time: unknown,
    private readonly author: unknown,
    readonly additionalData: { id?: string } = {},
  ) {}

  static textName(): string {
    return this.kindName
  }

  /** The valid changes of this kind, read or not. */
  static changesFromItem(item: Item): BaseChange[] {
    return this.candidates(item).filter(change => change.isValid())
  }

  static hasValidUnreadMetadata(item: Item): boolean {
    return this.changesFromItem(item).some(change => change.isUnread())
  }

  protected static candidates(_item: Item): BaseChange[] {
    return []
  }

  textName(): string {
    return (this.constructor as ChangeKind).textName()
  }

  ts(): FeatureTs {
    return typeof this.time === "number" && Math.abs(this.time) < LATEST_TIME ? this.time : 0
  }

  by(): UserId {
    return Number.isInteger(this.author) ? (this.author as UserId) : -1
  }

  madeBySomeoneElse(): boolean {
    return this.by() !== this.item.projectTree?.userId
  }

  isValid(): boolean {
    return this.item.projectTree !== undefined && this.ts() !== 0 && Number.isInteger(this.author)
  }

  isUnread(): boolean {
    return this.isValid() && this.madeBySomeoneElse() && isUnreadSince(this.item, this.ts())
  }
}

export type ChangeKind = typeof BaseChange
export type ChangeGroup = readonly ChangeKind[]

const inFeatureTime = (item: Item, clientTimestamp: number | undefined) =>
  clientTimestamp == null || !item.projectTree ? 0 : featureTime.convertClientToFeature(item, clientTimestamp)

class CreateChange extends BaseChange {
  static override readonly kindName = "CreateChange"

  protected static override candidates(item: Item) {
    return [new CreateChange(item, inFeatureTime(item, item.ct), item.cb ?? item.ownerId)]
  }
}

class EditChange extends BaseChange {
  static override readonly kindName = "EditChange"

  protected static override candidates(item: Item) {
    const stamp = item.metadata.changes?.et
    return stamp ? [new EditChange(item, stamp.ts, stamp.by)] : []
  }
}

class MoveChange extends BaseChange {
  static override readonly kindName = "MoveChange"

  protected static override candidates(item: Item) {
    const stamp = item.metadata.changes?.mv
    return stamp ? [new MoveChange(item, stamp.ts, stamp.by)] : []
  }
}

class CompleteChange extends BaseChange {
  static override readonly kindName = "CompleteChange"

  protected static override candidates(item: Item) {
    const stamp = item.metadata.changes?.cp
    return stamp ? [new CompleteChange(item, inFeatureTime(item, item.cp), stamp.by)] : []
  }
}

/** `additionalData.id` is the mentioned user. */
export class MentionChange extends BaseChange {
  static override readonly kindName: string = "MentionChange"

  protected static override candidates(item: Item) {
    const mentions = mentionParser.toArray(item.metadata.changes?.mn, item.projectTree)
    return mentions.map(({ id, by, ts }) => new this(item, ts, Number(by), { id }))
  }

  override isValid(): boolean {
    return super.isValid() && Number.isInteger(Number(this.additionalData.id))
  }
}

class MentionOfMeChange extends MentionChange {
  static override readonly kindName = "MentionOfMeChange"

  override isValid(): boolean {
    return super.isValid() && Number(this.additionalData.id) === this.item.projectTree?.userId
  }
}

const updates = [CreateChange, EditChange, MoveChange, CompleteChange]
const mentions = [MentionChange, MentionOfMeChange]

/** Always use these very objects: groups are compared by identity. */
export const CHANGE_GROUPS: Record<"updates" | "mentionsOfMe" | "all" | "mentions", ChangeGroup> = {
  updates,
  mentionsOfMe: [MentionOfMeChange],
  all: [...updates, ...mentions],
  mentions,
}

/** A kind's bit is its place in the group `all`. */
export const bitOf = (kind: ChangeKind): number => 1 << CHANGE_GROUPS.all.indexOf(kind)

export const maskOf = (group: ChangeGroup): number => group.reduce((mask, kind) => mask | bitOf(kind), 0)
