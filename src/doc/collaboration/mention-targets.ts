import { Monolith } from "../../editor/monolith/monolith"
import { appConfig } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import type { Item } from "../classes/item"
import { MentionChange } from "./changes"
import { featureTime } from "./feature-time"
import { type MentionData, mentionMarkup } from "./mentions"
import { getParticipants } from "./participants"

type Authorship = Pick<MentionData, "by" | "ts">

/** What the @-input offers, and what takes its place when chosen. */
export interface MentionOption {
  /** Plain text. */
  readonly text: string
  readonly avatar: boolean
  readonly disabled: boolean
  toEditorHtml(): Node
}

/** A person as a mention. */
export class MentionTarget implements MentionOption {
  readonly avatar = true
  disabled = false

  constructor(
    readonly id: string,
    readonly text: string,
    readonly additionalProps: () => Authorship = () => ({}),
  ) {}

  toEditorHtml(): HTMLElement {
    const atSign = document.createElement("span")
    atSign.className = "at-sign"
    const { node } = Monolith.make("mention", [atSign, document.createTextNode(this.text)])
    node.classList.add("mention", "view-mode")
    // The browser makes a global of every id. One that somebody has made up could pass for a global of the page's own.
    node.setAttribute(/^\d+$/.test(this.id) ? "id" : "data-id", this.id)
    for (const [name, value] of Object.entries(this.additionalProps()))
      if (value) node.setAttribute(name, String(value))
    return node
  }
}

/** It keeps its data, so saving the text writes the same mention again. */
export class UnknownMention extends MentionTarget {
  constructor({ id, by, ts }: MentionData) {
    super(id ?? "", appConfig("mentions:unknown:title") ?? "Unknown", () => ({ by, ts }))
  }
}

/** Somebody whom the user is about to mention. */
export class MentionCandidate extends MentionTarget {
  /** The people whom the item mentions. */
  static fromContentOf(item: Item): MentionCandidate[] {
    const ids = MentionChange.changesFromItem(item.toDestination()).map(change => change.additionalData.id!)
    return MentionCandidate.dedupe(ids.map(id => candidateIn(item, id)))
  }

  static fromAuthorOf(item: Item): MentionCandidate | null {
    const { cb } = item.toDestination()
    return cb == null ? null : candidateIn(item, String(cb))
  }

  static dedupe(list: MentionCandidate[]): MentionCandidate[] {
    return list.filter((candidate, place) => list.findIndex(other => other.is(candidate)) === place)
  }

  is(other: MentionTarget): boolean {
    return other.id === this.id
  }

  toMarkup(): string {
    return mentionMarkup({ id: this.id, ...this.additionalProps() })
  }
}

export class SuggestedMention extends MentionCandidate {
  override toEditorHtml(): HTMLElement {
    trackAppEvent("Mentions: Select person")
    return super.toEditorHtml()
  }
}

export class AtTagSuggestion implements MentionOption {
  readonly avatar = false
  readonly disabled = false
  readonly text: string

  /** The tag comes without its "@". */
  constructor(tag: string) {
    this.text = `@${tag}`
  }

  toEditorHtml(): Text {
    return document.createTextNode(this.text)
  }
}

/** The `additionalProps` of a mention that the user writes into the item. */
export const writtenNowIn = (item: Item) => (): Authorship => ({
  by: item.projectTreeOrThrow.userId,
  ts: featureTime.toFeatureTimestamp(),
})

const candidateIn = (item: Item, id: string) =>
  new MentionCandidate(id, getParticipants(item).get(id) ?? "", writtenNowIn(item))
