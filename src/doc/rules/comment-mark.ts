/**
 * Whether an item with these metadata is a comment. What it and the items of its text say belongs to whoever wrote
 * them: the page and the service both ask here. `cmnt` is an older mark: read, never written.
 */
export function marksComment({ layoutMode, cmnt }: { layoutMode?: unknown; cmnt?: unknown }): boolean {
  return layoutMode === "cmnt" || cmnt === true
}
