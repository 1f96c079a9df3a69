import { describeSeen, type SeenText, settledEdit } from "../doc/rules/seen-texts"
import { offsetInChangedText } from "../editor/caret/text-offsets"
import { SeededRandom } from "./random"

/** None begins or ends with another: who has typed the shorter one couldn't be told. */
const words = (
  "and apple bag bank bread bring bus buy cake call car cheese city coffee day dinner door eggs fresh garden good green " +
  "home house juice keep key late lemon letter list meet milk money more new note pasta pay pear phone plan ready red " +
  "rice room salt school side soap soon tea tent the ticket train two under walk water week when wine with work you"
).split(" ")

interface Edit {
  seen: string
  text: string
}

const settledText = (current: string, name: string, seen: SeenText | undefined) =>
  settledEdit({ name, seen: { name: seen } }, { name: current, description: "" }).name

/** The text as the service has it. */
class SharedText {
  edits = 0

  constructor(public text: string) {}

  run({ seen, text }: Edit): void {
    this.text = settledText(this.text, text, describeSeen(seen, text))
    this.edits++
  }
}

/** Somebody who writes some words into a text that others write in, too: what he sees, and what his page keeps. */
class Typist {
  shown: string
  stored: string
  readonly keys: string[]
  private caret: number | undefined
  private waiting: Edit[] = []
  private sending: Edit[] | undefined
  private answer: { others: string | undefined; own: string } | undefined
  private known = 0

  constructor(
    private readonly service: SharedText,
    readonly phrase: string,
    private readonly random: SeededRandom,
  ) {
    this.shown = this.stored = service.text
    this.keys = [...phrase]
  }

  get isExchanging(): boolean {
    return this.sending !== undefined
  }

  type(): void {
    const { shown, keys, random } = this
    if (this.caret === undefined) {
      const placeAt = (ends: RegExp) => random.pick([...shown.matchAll(ends)])?.index ?? 0
      if (random.chance(0.3)) this.caret = placeAt(/(?<!\S)(?=\S)/g)
      else this.caret = random.chance(0.8) ? shown.length : placeAt(/(?<=\S)(?!\S)/g)
      if (shown[this.caret - 1]?.trim()) keys.unshift(" ")
      if (shown[this.caret]?.trim()) keys.push(" ")
      // He has clicked there, and begins to type later.
      if (shown && random.chance(0.5)) return
    }
    const key = keys.shift()!
    const isBackspace = key === "\b"
    const start = isBackspace ? this.caret - 1 : this.caret
    this.shown = shown.slice(0, start) + (isBackspace ? "" : key) + shown.slice(this.caret)
    this.caret = isBackspace ? start : start + 1
    if (!isBackspace && key !== " " && random.chance(0.02)) keys.unshift(random.pick([..."aeiou"]), "\b")
  }

  save(): void {
    if (this.shown === this.stored) return
    this.waiting.push({ seen: this.stored, text: this.shown })
    this.stored = this.shown
  }

  /** One step of an exchange: what waits is sent, the service runs it, or the answer arrives. */
  exchange(): void {
    const { service, sending, answer } = this
    if (!sending) {
      this.save()
      this.sending = this.waiting
      this.waiting = []
    } else if (!answer) {
      const others = service.edits > this.known ? service.text : undefined
      for (const edit of sending) service.run(edit)
      this.known = service.edits
      this.answer = { others, own: service.text }
    } else this.receive(sending, answer)
  }

  /** Takes over what others have written, below what they don't know yet. */
  private receive(sent: Edit[], { others, own }: NonNullable<Typist["answer"]>) {
    this.save()
    if (others !== undefined) {
      this.stored = others
      const redone = [...sent, ...this.waiting].map(edit => this.redo(edit))
      this.waiting = redone.slice(sent.length)
    }
    if (!this.waiting.length) this.stored = own
    this.sending = this.answer = undefined
    if (this.caret !== undefined) this.caret = offsetInChangedText(this.caret, this.shown, this.stored)
    this.shown = this.stored
  }

  private redo({ seen, text }: Edit): Edit {
    const former = this.stored
    this.stored = settledText(former, text, describeSeen(seen, text))
    return { seen: former, text: this.stored }
  }
}

/** Lets two or three people write in one text, each without looking, and answers what has become of their words. */
export function typeTogether(seed: number) {
  const random = new SeededRandom(seed)
  const left = [...words]
  const phraseOf = (count: number) =>
    Array.from({ length: count }, () => left.splice(random.below(left.length), 1)[0]!).join(" ")
  const text = phraseOf(random.below(4))
  const service = new SharedText(text)
  const typists = Array.from(
    { length: random.chance(0.3) ? 3 : 2 },
    () => new Typist(service, phraseOf(1 + random.below(4)), random),
  )
  while (typists.some(({ keys }) => keys.length)) {
    const typist = random.pick(typists)
    const action = random.below(10)
    if (action < 4) for (let count = random.below(5); count >= 0 && typist.keys.length; count--) typist.type()
    else if (action < 6) typist.save()
    else typist.exchange()
  }
  // Until each has sent everything and seen what the others have sent.
  for (let round = 0; round < 3; round++) {
    for (const typist of typists) {
      do typist.exchange()
      while (typist.isExchanging)
    }
  }
  const result = service.text
  const found = result.split(/\s+/)
  const missing = [text, ...typists.map(({ phrase }) => phrase)]
    .flatMap(phrase => phrase.split(" "))
    .filter(word => word && !found.includes(word))
  return {
    result,
    missing,
    hasLostLetters: !holdsLetters(result, missing.join("")),
    isEqual: typists.every(({ shown }) => shown === result),
  }
}

/** Whether what is left of a text without its whole words could be made of pieces of the missing ones. */
function holdsLetters(text: string, missing: string): boolean {
  const left = [
    ...text
      .split(/\s+/)
      .filter(word => !words.includes(word))
      .join(""),
  ]
  return [...missing].every(letter => {
    const place = left.indexOf(letter)
    if (place >= 0) left.splice(place, 1)
    return place >= 0
  })
}
