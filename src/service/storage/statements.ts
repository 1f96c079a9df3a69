import type { Db } from "./data-folder"

/** Statements are compiled once for each database, when they are first needed. */
export function statements<S>(prepare: (db: Db) => S): (db: Db) => S {
  const compiled = new WeakMap<Db, S>()
  return db => {
    let result = compiled.get(db)
    if (!result) compiled.set(db, (result = prepare(db)))
    return result
  }
}
