import type { Item } from "../src/doc/classes/item"
import type { ItemRecord } from "../src/doc/model/item-record"
import type { ProjectTree } from "../src/doc/trees/project-tree"

/** The page's services by key. */
declare const ioc: (key: string) => any

/** Script time in milliseconds. */
export interface Times {
  /** Until the change is applied, kept for undo and on its way to the disk. */
  change: number
  drawing: number
}

/**
 * Changes the outline as commands do and tells how long that took. It runs in the page itself, so it stands alone.
 */
export function startModelProgram() {
  const root: Item = ioc("item").root
  const tree = root.projectTree as ProjectTree
  const act = (action: () => void) => ioc("undo").batch.sync(action)
  let count = 0
  let pasted: Item | undefined

  const timeOf = async (action: () => void): Promise<Times> => {
    const start = performance.now()
    act(action)
    const applied = performance.now()
    // Whoever looks up a row has the page drawn.
    void root.projectElement
    const drawn = performance.now()
    // Storing begins within these turns.
    for (let turn = 0; turn < 20; turn++) await null
    return { change: performance.now() - drawn + applied - start, drawing: drawn - applied }
  }
  const undo = async () => {
    ioc("undo").undo()
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  /** An item somewhere below the first ones, where nothing is drawn. */
  const someItem = (): Item => {
    let item = root.children[count++ % root.children.length]!
    while (item.children.length) item = item.children[count % item.children.length]!
    return item
  }

  const model = {
    edit(): Promise<Times> {
      const item = someItem()
      return timeOf(() => item.applyLocalEdit(`${item.name} again`))
    },

    isSaved: () => !tree.hasUnsavedData(),

    nameOf: (id: string) => tree.getItemById(id)?.name,

    /** Leaves the last paste in place, for `indent`. */
    async paste(records: ItemRecord[]): Promise<Times> {
      if (pasted) await undo()
      return timeOf(() => {
        pasted = root.createUnder([{ nm: "Pasted", ch: records } as ItemRecord], 1)[0]
      })
    },

    async indent(): Promise<Times> {
      const above = root.children[0]!
      const time = await timeOf(() => above.moveUnder([pasted!], above.children.length))
      await undo()
      return time
    },

    /** Deletes top items until so many are gone. */
    async remove(least: number): Promise<Times> {
      let left = least
      const items = root.children.filter(item => left > 0 && (left -= item.countItemsInSubtree()))
      const time = await timeOf(() => {
        for (const item of items) item.applyLocalDelete()
      })
      await undo()
      return time
    },

    /** Makes all items anew from their records, as the start does. */
    build(): Promise<Times> {
      const { tree: record, rootProjectChildren } = tree.parseTreeForInitializationData()
      const children = JSON.parse(JSON.stringify(rootProjectChildren))
      return timeOf(() => tree.replaceContents(record, children))
    },
  }
  Object.assign(window, { model })
  return model
}

export type ModelProgram = ReturnType<typeof startModelProgram>

/** Counts how often the page is drawn. Runs before the page's own scripts. */
export function countDrawings(): void {
  const counter = { drawings: 0 }
  Object.assign(window, {
    counter,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: () => void (counter.drawings += 1),
      onCommitFiberUnmount: () => {},
    },
  })
}
