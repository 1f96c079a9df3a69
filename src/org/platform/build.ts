/** Defined in vite.config.ts. Tests that run the sources have none. */
declare const PLORIN_BUILD: { commit: string; date: string } | undefined

const build =
  typeof PLORIN_BUILD === "undefined" ? { commit: "unbuilt", date: new Date(0).toISOString() } : PLORIN_BUILD

/** Which build of the page this is. Requests and error reports name it. */
export const BUILD_COMMIT = build.commit
export const BUILD_DATE = build.date
