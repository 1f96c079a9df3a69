/** In characters of markup: a name or a note. The service refuses longer ones. */
export const LONGEST_TEXT = 2 ** 20
