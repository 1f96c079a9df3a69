import type { Operation, OperationData } from "../../doc/operations/types"
import { type JoinedText, mostBetween, withNewsOfJoined } from "../../doc/rules/join-text"
import { LONGEST_TEXT } from "../../doc/rules/longest-text"
import { textBefore } from "../../doc/rules/seen-texts"
import { firstPart, type PartedText, type SplitText, secondPart } from "../../doc/rules/split-text"
import type { StoredOutline } from "./stored-outline"

/** Into so many items somebody may have split a name that others split, too. */
const mostSplits = 10

/**
 * Follows names that a user splits or joins while others write in them. Each takes two operations of a push: a new item and
 * an edit of the one below it, or an edit and the deletion of the one above. What others have written stands in one of the
 * two then, once.
 */
export class SplitAndJoinedNames {
  /** An item whose name the next edit parts from that of the one above. */
  #parted: (PartedText & { projectid: string | undefined }) | undefined
  #before: readonly Operation[] = []

  constructor(
    readonly outline: StoredOutline,
    /** Those of the transaction, as they run. */
    readonly operations: readonly Operation[],
  ) {}

  /** A second may have ended in the midst of what the user did by one key. */
  goOnFrom(former: SplitAndJoinedNames): void {
    this.#before = former.operations.slice(-mostBetween)
    this.#parted = former.#parted
  }

  /** The name of a new item that is put at this place and takes the first part of the name below. */
  nameAbove(text: string, split: SplitText, siblings: readonly string[], place: number): string {
    const { projectid, seen, rest } = split
    if (siblings[place] !== projectid) return text
    const above = () => siblings.slice(Math.max(0, place - mostSplits), place).map(this.#nameOf)
    const current = this.#nameOf(projectid)
    const name = firstPart(text, split, current, () => above().join(" "))
    if (name !== text && name + rest === current) {
      this.#parted = { projectid, whole: textBefore(text + rest, seen), current, rest }
    }
    return name
  }

  /** An item comes back whose name was joined with that of the one below it. */
  partAgain(id: string, { name, below, projectid }: JoinedText, next: string | undefined): void {
    this.#parted = { projectid: projectid ?? next, whole: name + below, current: this.#nameOf(id) + below, rest: below }
  }

  /** The name that an edit gives to an item: it may leave the rest to the one above. */
  nameBelow(projectid: string, name: string): string {
    if (this.#parted?.projectid !== projectid) return name
    const rest = secondPart(name, this.#parted)
    this.#parted = undefined
    return rest
  }

  /** The item that takes over the name of a deleted one gets what others have written there unseen, too. */
  withNewsOf(id: string, joined: JoinedText): OperationData["edit"] | undefined {
    const current = this.#nameOf(id)
    const before = [...this.#before, ...this.operations.slice(-mostBetween)].slice(-mostBetween)
    const isJoint = (id: string) => id === (joined.projectid ?? id)
    const edit = before.findLast(({ type, data }) => type === "edit" && data.name != null && isJoint(data.projectid))
    if (!edit || edit.server_data?.was_noop || current === joined.name) return undefined
    const projectid = edit.data.projectid!
    const former = this.#nameOf(projectid)
    const name = withNewsOfJoined(former, joined, current)
    return name !== former && name.length <= LONGEST_TEXT ? { projectid, name } : undefined
  }

  readonly #nameOf = (id: string): string => this.outline.record(id)?.nm ?? ""
}
