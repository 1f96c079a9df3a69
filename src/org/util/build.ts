/** Defined in vite.config.ts. Tests that run the sources have none. */
declare const PLORIN_BUILD: { version: string; commit: string; date: string } | undefined

const build =
  typeof PLORIN_BUILD === "undefined"
    ? { version: "0.0.0", commit: "unbuilt", date: new Date(0).toISOString() }
    : PLORIN_BUILD

/** The version that users see, in the settings and on the service's download pages. The app's updates go by the same. */
export const BUILD_VERSION = { formatted: build.version, beta: false }
/** Which build of the page this is. Requests and error reports name it. */
export const BUILD_COMMIT = build.commit
export const BUILD_DATE = build.date
