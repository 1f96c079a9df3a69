import { shell } from "../../org/ports/shell"
import { getMainProjectTree } from "../lookups/open-trees"

type Values = Record<string, any>

/**
 * Small settings that belong to the outline itself. They live in the metadata of the main root, so each change is an
 * edit that reaches every device. A path has dots between its keys; a key with dots stands in square brackets.
 */
export class DocumentSettings {
  private static instance: DocumentSettings | undefined
  /** On the page of a link the root is somebody else's item, which may be read-only: settings last as long as the page. */
  private readonly onLinkPage: Values = {}

  static get i(): DocumentSettings {
    return (DocumentSettings.instance ??= new DocumentSettings())
  }

  static set i(instance: DocumentSettings) {
    DocumentSettings.instance = instance
  }

  read(path: string): any {
    const tree = getMainProjectTree()
    let value: any = tree.isShared() ? this.onLinkPage : tree.rootProject.metadata
    for (const key of keysOf(path)) {
      if (typeof value !== "object" || value === null || !(key in value)) return undefined
      value = value[key]
    }
    return value
  }

  write(path: string, value: unknown): void {
    this.change(path, (record, key) => {
      record[key] = value
    })
  }

  clear(path: string): void {
    this.write(path, null)
  }

  unset(path: string): void {
    if (this.read(path) === undefined) return
    this.change(path, (record, key) => {
      delete record[key]
    })
  }

  private change(path: string, action: (record: Values, key: string) => void) {
    const keys = keysOf(path)
    const last = keys.pop()!
    const recipe = (settings: Values) => {
      let record = settings
      for (const key of keys) {
        if (typeof record[key] !== "object" || record[key] === null) record[key] = {}
        record = record[key]
      }
      action(record, last)
    }
    const tree = getMainProjectTree()
    if (tree.isShared()) {
      recipe(this.onLinkPage)
      void shell.rerenderApp()
    } else tree.rootProject.setMetadata(recipe)
  }
}

function keysOf(path: string): string[] {
  const keys = Array.from(path.matchAll(/\[([^\]]*)\]|[^.[\]]+/g), ([key, bracketed]) => bracketed ?? key)
  if (keys.length === 0 || keys.includes("__proto__")) throw new Error(`No such setting: ${path}`)
  return keys
}
