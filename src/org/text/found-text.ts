/** A match in a plain text: UTF-16 offsets, the end exclusive. */
export interface FoundText<Data> {
  start: number
  end: number
  data: Data
}
