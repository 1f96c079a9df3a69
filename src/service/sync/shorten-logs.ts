import { setImmediate as letOthersRun } from "node:timers/promises"
import type { UserId } from "../../doc/model/item-record"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"

const day = 86_400_000
const textKeptFor = 35 * day
/** A device that lost the answer to a push asks again when it is next used, and the push must not run twice. */
const pushIdsKeptFor = 730 * day

/** Drops the old part of every document's log. A page that is further behind gets a fresh copy of its outline. */
export async function shortenLogs(db: Db, now: number): Promise<void> {
  const sql = statementsOf(db)
  for (const document of sql.documents.all() as UserId[]) {
    const last = sql.lastBefore.get({ document, time: now - textKeptFor }) as number | null
    if (last === null) continue
    const cut = { document, last, time: now - pushIdsKeptFor }
    db.transaction(() => {
      for (const statement of sql.cut) statement.run(cut)
    }).immediate()
    await letOthersRun()
  }
}

const ofShares = "share IN (SELECT id FROM shares WHERE document = @document) AND id <= @last"

const statementsOf = statements(db => ({
  documents: db.prepare("SELECT owner FROM documents").pluck(),
  lastBefore: db
    .prepare(`
      SELECT max(id) FROM transactions
      WHERE document = @document AND made < @time AND id > (SELECT log_from FROM documents WHERE owner = @document)`)
    .pluck(),
  cut: [
    // The last one stays: pages stand at it, and the next id follows it.
    "DELETE FROM transactions WHERE document = @document AND id < @last AND (push IS NULL OR made < @time)",
    // Written anew at the end of the table: as long as a page of the database holds any row, it keeps its room.
    `INSERT OR REPLACE INTO transactions
     SELECT document, id, '', undeletes, refused, user, NULL, push, made FROM transactions
     WHERE document = @document AND id <= @last AND text <> ''`,
    `DELETE FROM share_log WHERE ${ofShares}`,
    `DELETE FROM level_log WHERE ${ofShares}`,
    "UPDATE documents SET log_from = @last WHERE owner = @document",
  ].map(text => db.prepare(text)),
}))
