/** Which build of the page this is. Requests and error reports name it. */
export const BUILD_COMMIT = "d3cb652b1"
export const BUILD_DATE = "2023-03-20T16:12:32.902Z"

/** Where users write to when nothing else helps. */
export const SUPPORT_EMAIL = "support@plorin.app"
