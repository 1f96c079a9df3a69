import { getOrMake } from "../../org/util/get-or-make"
import type { Db } from "./data-folder"

/** Statements are compiled once for each database, when they are first needed. */
export function statements<S>(prepare: (db: Db) => S): (db: Db) => S {
  const compiled = new WeakMap<Db, S>()
  return db => getOrMake(compiled, db, () => prepare(db))
}
