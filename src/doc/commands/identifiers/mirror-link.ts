import type { ContentText } from "../../text/content-text"

const part = "\\w{8}-\\w{4}-\\w{4}-\\w{4}-\\w{12}"
const plainLink = new RegExp(`/mirror/${part}`)
const virtualLink = new RegExp(`/mirror/virtual_${part}_${part}(?:_\\w+)*(?=\\s|$)`)

/** Finds a mirror link in a text. */
export class MirrorUrlParser {
  constructor(private readonly text: Pick<ContentText, "getPlainText">) {}

  getUrlToMirror(): string | undefined {
    const text = this.text.getPlainText()
    // An id inside a mirror begins with "virtual_", which the plain form can't match.
    return (plainLink.exec(text) ?? virtualLink.exec(text))?.[0]
  }

  getIdToMirrorFromMirrorUrl(): string | undefined {
    return this.getUrlToMirror()?.slice("/mirror/".length)
  }

  /** The text is the link and nothing else. */
  isUrlToMirror(): boolean {
    const url = this.getUrlToMirror()
    return url !== undefined && this.text.getPlainText().trim() === url
  }
}
