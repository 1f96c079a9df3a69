/** One change of an item's metadata, by path. `add` and `replace` both set the value. */
export interface MetadataPatch {
  op: "add" | "replace" | "remove"
  path: (string | number)[]
  value?: unknown
}
