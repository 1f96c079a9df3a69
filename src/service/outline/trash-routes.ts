import { getHeapStatistics } from "node:v8"
import type { ItemRecord } from "../../doc/model/item-record"
import { shortened } from "../../org/text/shortened"
import { statements } from "../storage/statements"
import { Refusal, type Routes } from "../web/routes"
import { OutlineTransaction } from "./outline-transaction"
import { rootId, type StoredOutline } from "./stored-outline"
import { textAsHtml } from "./text-as-html"

const shownChildren = 5
const shownAncestors = 20
/** In characters. Longer names are shown without their markup. */
const longestName = 1000
/** Of the names around a deleted item pages show some twenty letters, and thousands may have the same long ones above. */
const longestNameAround = 100
/** In characters. Of longer ones only what names the item is sent. */
const longestRecord = 10_000
/** In characters. Older deletions are left out of a longer answer, which could fill the memory. */
const longestAnswer = getHeapStatistics().heap_size_limit / 16

/** What was deleted from the user's own outline, by whomever: listed, restored, or removed for good. */
export function addTrashRoutes(routes: Routes): void {
  const { documents, files, now } = routes.context
  const sql = statementsOf(documents.db)

  routes.user("get", "/trash/contents/:later/:earlier", ({ c, user }) => {
    const [later, earlier] = [Number(c.req.param("later")), Number(c.req.param("earlier"))]
    if (!Number.isFinite(later) || !Number.isFinite(earlier)) throw new Refusal(400)
    const namesAbove = ancestorNames(documents.outline(user.id))
    const deleted_nodes: object[] = []
    let length = 0
    const addDeletedBetween = (from: number, to: number) => {
      for (const row of sql.deletions.iterate(user.id, from, to)) {
        const { id, record } = row as { id: string; record: string }
        const { nm, no, metadata } = JSON.parse(record) as ItemRecord
        const children = sql.children.all(user.id, id, id, shownChildren + 1) as string[]
        const node = {
          projectid: id,
          name: shownName(nm || no),
          ancestors: namesAbove(id),
          children: children
            .slice(0, shownChildren)
            .map(child => shownName((JSON.parse(child) as ItemRecord).nm, longestNameAround)),
          has_more_children: children.length > shownChildren,
          ...(metadata && { metadata: record.length > longestRecord ? fileNameIn(metadata) : metadata }),
        }
        length += JSON.stringify(node).length
        if (length > longestAnswer) return
        deleted_nodes.push(node)
      }
    }
    addDeletedBetween(earlier, later)
    // Where the clock was years behind, deletions seem older than the account, where nobody looks for them.
    if (later > now()) addDeletedBetween(0, Math.min(earlier, user.joined))
    return { deleted_nodes }
  })

  routes.user("post", "/trash/restore/:id", ({ c, user }) => {
    const projectid = c.req.param("id")!
    const outline = documents.outline(user.id)
    if (outline.isLive(projectid)) return { succeeded: true }
    if (outline.deletedWith(projectid) !== projectid) return { succeeded: false }
    // Somebody else's list that was added anew since is back already. It can only stand in one place.
    const shareId = outline.node(projectid)?.shows
    if (shareId && outline.placeholderOf(shareId)) return { succeeded: true }

    let parentid = outline.parentOf(projectid)
    const isFormerPlace = parentid !== null && outline.isLive(parentid)
    while (parentid !== null && (!outline.isLive(parentid) || outline.isPlaceholder(parentid))) {
      parentid = outline.parentOf(parentid)
    }
    parentid ??= rootId
    const priority = isFormerPlace ? outline.formerPriority(projectid) : outline.childrenOf(parentid).length
    const succeeded = documents.change(undefined, effects => {
      const transaction = new OutlineTransaction(documents, effects, user.id, { user: user.id, isService: true })
      const hasRun = transaction.run({ type: "undelete", data: { projectid, parentid, priority } })
      transaction.finish()
      return hasRun
    })
    return { succeeded }
  })

  routes.user("post", "/trash/delete_permanently/:id", async ({ c, user, pause }) => {
    const id = c.req.param("id")!
    const outline = documents.outline(user.id)
    const deletedWith = outline.deletedWith(id)
    if (outline.isLive(id) || (deletedWith !== null && deletedWith !== id)) return { succeeded: false }
    if (deletedWith) await files.purging(user.id, id, () => documents.change(undefined, () => outline.purge(id)), pause)
    return { succeeded: true }
  })
}

/** A name may be a megabyte long, and a thousand items may have been deleted from below it. */
const shownName = (name = "", most = longestName) => (name.length > most ? shortened(textAsHtml(name), most) : name)

const fileNameIn = ({ s3File }: Record<string, any>) => ({
  s3File: { fileName: String(s3File?.fileName ?? "").slice(0, longestName) },
})

/** Finds the names of the nearest items above each one, the outermost first. */
function ancestorNames(outline: StoredOutline): (id: string) => string[] {
  const names = new Map<string, string>()
  return id => {
    const found: string[] = []
    let above = outline.parentOf(id)
    for (; above !== null && above !== rootId && found.length < shownAncestors; above = outline.parentOf(above)) {
      if (!names.has(above)) names.set(above, shownName(outline.record(above)?.nm, longestNameAround))
      found.push(names.get(above)!)
    }
    return found.reverse()
  }
}

const statementsOf = statements(db => ({
  deletions: db.prepare(`
    SELECT id, record FROM items WHERE document = ? AND deleted_at >= ? AND deleted_at < ?
    ORDER BY deleted_at DESC, rowid DESC`),
  children: db
    .prepare("SELECT record FROM items WHERE document = ? AND parent = ? AND deleted_root = ? ORDER BY place LIMIT ?")
    .pluck(),
}))
