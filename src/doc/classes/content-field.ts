import { reportWarn } from "../../org/errors/report"
import { plainText } from "../../org/text/plain-text"
import { type ContentText, parseContentText } from "../text/content-text"
import type { Item } from "./item"

/** An item's name or note: as stored, as content with its formats, as plain text and as page content. */
export class ContentField {
  private memo?: ContentText
  private plain = ""
  private plainSource = ""

  constructor(
    private readonly item: Item,
    private readonly fieldName: "nm" | "no",
    private readonly shouldMemoContentText: () => boolean = () => true,
  ) {}

  get value(): string {
    return this.item[this.fieldName] ?? ""
  }

  set value(markup: string) {
    // Makes the tag manager count the old text's tags while they are there: only then can it tell what has changed.
    void this.item.tag_mgr
    this.item[this.fieldName] = markup
    this.clearContentText()
    this.item.unsaved = false
    this.item.markChanged()
  }

  get contentText(): ContentText {
    if (this.memo) {
      if ("locateAttribute" in this.memo) return this.memo
      reportWarn(Object.assign(new Error("WHAT_ARE_YOU_NAME"), { extra: { itemID: this.item.id } }))
    }
    const contentText = parseContentText(this.value)
    this.memo = this.shouldMemoContentText() ? contentText : undefined
    return contentText
  }

  clearContentText(): void {
    this.memo = undefined
  }

  get inPlainText(): string {
    const { value } = this
    if (value !== this.plainSource) {
      this.plain = plainText(value)
      this.plainSource = value
    }
    return this.plain
  }

  get fragment(): Node {
    return this.contentText.getContentFragment()
  }
}
