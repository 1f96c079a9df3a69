import type { Operation } from "../doc/operations/types"
import type { Db } from "../service/storage/data-folder"

/** The names that a run gives, and the ids of items, but for those that metadata mention: mirrors know each other. */
const telling = /\d+word|(?<=id\\*":\\*"|projectids_json[^\]]*)[0-9a-f-]{36}/g

const wordsIn = (text: string): string[] => text.match(telling) ?? []

/** Knows what has never stood in a user's shared list, and notes when a follower is told of it. */
export class PrivateWords {
  readonly leaks: string[] = []
  private readonly outside = new Set<string>()
  private readonly shown = new Set<string>()
  private inList = new Set<string>()
  private newest = 0

  constructor(
    private readonly owner: number,
    private readonly list: string,
  ) {}

  /** Reads what the service has stored. Call it whenever that may have changed. */
  look(db: Db): void {
    const visited = this.visitors(db)
    for (const word of visited) this.shown.add(word)
    // What was deleted stands nowhere, whatever becomes of its former parent.
    const rows = db
      .prepare("SELECT document, id, record, iif(deleted_root = id, NULL, parent) AS parent FROM items")
      .all() as { document: number; id: string; record: string; parent: string | null }[]
    const parents = new Map(rows.filter(row => row.document === this.owner).map(({ id, parent }) => [id, parent]))
    this.inList = new Set()
    for (const { document, id, record } of rows) {
      const path = [id]
      for (let above = parents.get(id); above; above = parents.get(above)) path.push(above)
      if (path.includes(this.list)) this.inList.add(id)
      const isShown = document !== this.owner || path.some(each => visited.has(each))
      for (const word of [id, ...wordsIn(record)]) (isShown ? this.shown : this.outside).add(word)
    }
  }

  /** What stood in the list since the last look, if only for a moment: one push may put it there and take it out. */
  private visitors(db: Db): Set<string> {
    const visited = new Set([this.list, ...this.inList])
    const transactions = db
      .prepare("SELECT id, text FROM transactions WHERE document = ? AND id > ? ORDER BY id")
      .all(this.owner, this.newest) as { id: number; text: string }[]
    for (const { id, text } of transactions) {
      this.newest = id
      for (const { data } of JSON.parse(text).ops as Operation[]) {
        const { parentid, projectid } = data as { parentid?: string; projectid?: string }
        if (visited.has(parentid ?? projectid ?? ""))
          for (const word of wordsIn(JSON.stringify(data))) visited.add(word)
      }
    }
    return visited
  }

  /** The follower may name things himself, and is answered with them. */
  check(sent: string, received: string): void {
    const own = wordsIn(decodeURIComponent(sent))
    const leaks = wordsIn(received).filter(
      word => this.outside.has(word) && !this.shown.has(word) && !own.includes(word),
    )
    if (leaks.length) this.leaks.push(`${leaks} in ${received}`)
  }
}
