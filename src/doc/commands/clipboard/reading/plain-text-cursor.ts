/** Goes along the plain text while the page content beside it is read. */
export class PlainTextCursor {
  private place = 0

  constructor(private readonly text: string) {}

  /**
   * Passes over words of the page, and answers whether white space stands before them: boxes side by side are apart
   * without a blank between. It may skip a bullet or a number, and stays where it is when the words don't follow.
   */
  pass(words: string): boolean {
    const { text } = this
    let start = this.place
    for (let skipped = 0; skipped <= LONGEST_MARK; skipped++) {
      start = skipBlanks(text, start)
      const end = endOfWords(text, start, words)
      if (end !== undefined) {
        this.place = end
        return start > 0 && isBlank(text, start - 1)
      }
      start++
    }
    return false
  }
}

const LONGEST_MARK = 10

/** Where the words end that begin at the place. Programs write white space in their own ways, so it doesn't count. */
function endOfWords(text: string, start: number, words: string): number | undefined {
  let place = start
  for (let next = skipBlanks(words, 0); next < words.length; next = skipBlanks(words, next + 1)) {
    place = skipBlanks(text, place)
    if (text[place] !== words[next]) return undefined
    place++
  }
  return place
}

function skipBlanks(text: string, start: number): number {
  let place = start
  while (place < text.length && isBlank(text, place)) place++
  return place
}

const isBlank = (text: string, place: number) => {
  const code = text.charCodeAt(place)
  return code <= 32 || (code >= 160 && /\s/.test(text[place]!))
}
