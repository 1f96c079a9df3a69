/*
 * Provides the bare page that the real one is held against, and a way to scroll both in step.
 * `openFloor` puts the source of `startFloor` into an empty page, which leaves an object named
 * `floor` on its window; `floor.start` must then run before the other actions, as it reads the
 * outline and draws the first rows. From there on the page's elements hold the state, while
 * `items` finds the stored record for an id. `scrollBoth` gives the bare page the rows that the
 * real one has just drawn.
 */
import type { BrowserContext } from "playwright"
import { joined, type MeasuredPage, openMeasured, type Times, WARM_UP } from "./measured-page"

export type Floor = ReturnType<typeof startFloor>
/**
 * For the type checker alone: functions handed to `evaluate` run in the browser and find `floor`
 * on its window.
 */
declare const floor: Floor

/**
 * The least that a page can do: it reads the same stored outline, draws the same rows as plain elements and makes one
 * of them editable. It runs in the browser, so it stands alone.
 */
export function startFloor() {
  interface Item {
    id: string
    nm?: string
    no?: string
    ch?: Item[]
  }
  // Holds the whole stored outline, drawn or not, so that `expand`, `zoom` and `append` can draw
  // rows that aren't on the page.
  const items = new Map<string, Item>()
  let top: Item[] = []
  const page = document.createElement("div")
  page.style.cssText = "max-width: 588px; margin: 100px auto; font: 16px/24px sans-serif"
  document.body.append(page)

  const drawRow = (item: Item): HTMLElement => {
    const row = document.createElement("div")
    row.id = item.id
    row.innerHTML =
      '<div class="name" style="position: relative; padding: 4px 0 0 24px"><svg viewBox="0 0 18 18" width="18" height="18" ' +
      `style="position: absolute; left: 0"><circle cx="9" cy="9" r="3.5"/></svg><span class="text">${item.nm ?? ""}</span></div>` +
      (item.no ? `<div style="padding-left: 24px; font-size: 13px">${item.no}</div>` : "") +
      '<div class="children" style="margin-left: 10px; padding-left: 25px; border-left: 1px solid #eee"></div>'
    return row
  }
  /** The first rows in document order, like the page that this one is held against. */
  const draw = (into: Element, list: Item[], limit: number): number => {
    let drawn = 0
    for (const item of list) {
      if (drawn >= limit) break
      const row = drawRow(item)
      into.append(row)
      // The row itself takes one from the limit and its descendants get the rest. With a limit of
      // 5, an item with three leaves makes 4, the next item gets 5 - 4 - 1 = 0 for its children
      // and makes 5, and the loop stops.
      drawn += 1 + draw(row.lastElementChild!, item.ch ?? [], limit - drawn - 1)
    }
    return drawn
  }
  // `:scope >` keeps to the row's own name, as the rows nested inside it have names too.
  const textOf = (row: Element) => row.querySelector<HTMLElement>(":scope > .name > .text")!
  const edit = (row: Element) => {
    const text = textOf(row)
    text.contentEditable = "true"
    text.focus()
    window.getSelection()!.selectAllChildren(text)
    window.getSelection()!.collapseToEnd()
  }

  const floor = {
    async start(rows: number) {
      const database = await new Promise<IDBDatabase>((resolve, reject) => {
        const request = indexedDB.open("plorin")
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
      const stored = await new Promise<any>((resolve, reject) => {
        const request = database
          .transaction("initializationData")
          .objectStore("initializationData")
          .get("initializationData")
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
      const data = typeof stored === "string" ? JSON.parse(stored) : stored
      top = data.projectTreeData.mainProjectTreeInfo.rootProjectChildren
      draw(page, top, rows)
      // A stack instead of recursion. The order doesn't matter, since the items go into a map.
      const waiting = [...top]
      for (let item = waiting.pop(); item; item = waiting.pop()) {
        items.set(item.id, item)
        waiting.push(...(item.ch ?? []))
      }
    },
    edit: (id: string) => edit(document.getElementById(id)!),
    // The new row gets no entry in `items`, so its id works for `edit`, `indent` and `outdent`,
    // but not for `expand` or `zoom`.
    enter(id: string) {
      const row = document.getElementById(id)!
      const created = drawRow({ id: crypto.randomUUID() })
      row.after(created)
      edit(created)
      return created.id
    },
    indent(id: string) {
      const row = document.getElementById(id)!
      // `append` moves the row to the end of the children of the row above, which must exist. An
      // element loses the focus when it is moved, hence the `edit` after it.
      row.previousElementSibling!.lastElementChild!.append(row)
      edit(row)
    },
    outdent(id: string) {
      const row = document.getElementById(id)!
      // The first parent is the `children` element, the second the parent row. So the row must not
      // be at the top level.
      row.parentElement!.parentElement!.after(row)
      edit(row)
    },
    onKey(action: () => void) {
      window.onkeydown = event => {
        // A modifier sends a key event of its own. Without this line, a shortcut such as Alt with
        // an arrow would run the action twice.
        if (event.key === "Alt" || event.key === "Control") return
        event.preventDefault()
        action()
      }
    },
    collapse: (id: string) => document.getElementById(id)!.lastElementChild!.replaceChildren(),
    expand(id: string, rows: number) {
      draw(document.getElementById(id)!.lastElementChild!, items.get(id)!.ch ?? [], rows)
    },
    /** Also tells the browser the new place and its title, and shows the way back. */
    zoom(id: string, rows: number) {
      const path = document.createElement("nav")
      // Climbs from the item to its top-level ancestor and prepends each name, so for c in b in a
      // the path reads a, b, c. It must be built before the rows are replaced below, and its last
      // name becomes the title.
      for (let row = document.getElementById(id); row; row = row.parentElement!.closest<HTMLElement>("[id]"))
        path.prepend(textOf(row).cloneNode(true))
      history.pushState(null, "", `#/${id}`)
      document.title = path.lastElementChild!.textContent
      page.replaceChildren(path, drawRow(items.get(id)!))
      // One less, as the item itself is already drawn. The next line needs at least one child to
      // put the cursor into.
      draw(page.lastElementChild!.lastElementChild!, items.get(id)!.ch ?? [], rows - 1)
      edit(page.querySelector(".children > *")!)
      window.scrollTo(0, 0)
    },
    home(rows: number) {
      page.replaceChildren()
      draw(page, top, rows)
    },
    append(ids: string[]) {
      // The rows inside mirrors have no stored items.
      for (const id of ids) if (items.has(id)) page.append(drawRow(items.get(id)!))
    },
  }
  Object.assign(window, { floor })
  return floor
}

/** Opens the bare page with so many rows. */
export async function openFloor(context: BrowserContext, address: string, rows: number): Promise<MeasuredPage> {
  const opened = await openMeasured(context, `${address}/floor`)
  // The function travels as text, so it can use nothing from this module. `void` keeps its result
  // from being sent back.
  await opened.page.evaluate(`void (${startFloor})()`)
  await opened.page.evaluate(count => floor.start(count), rows)
  return opened
}

const STEP = 700

/** Scrolls the real page on, and the bare one with the same new rows. Steps that bring none don't count. */
export async function scrollBoth(real: MeasuredPage, bare: MeasuredPage, count: number) {
  const ids = () =>
    real.page.locator(".page .project").evaluateAll(rows => rows.map(row => row.getAttribute("projectid")!))
  const steps: Times[] = []
  const bareSteps: number[] = []
  let known = new Set(await ids())
  // The first steps run code that the browser hasn't compiled yet, as the first keys do.
  for (let step = -WARM_UP; step < count; step++) {
    // A single run has no warm-up inside `measure`, so the steps below zero take that part.
    const time = await real.measure(1, () => real.page.evaluate(by => void window.scrollBy(0, by), STEP))
    const all = await ids()
    const fresh = all.filter(id => !known.has(id))
    // Replaced and not added to: a row that left the page and is drawn again counts as new.
    known = new Set(all)
    if (!fresh.length) continue
    // Runs in the browser, so the ids and the distance have to come in as its argument.
    const scroll = ([list, by]: readonly [string[], number]) => {
      floor.append(list)
      window.scrollBy(0, by)
    }
    const bareTime = await bare.cost(1, () => bare.page.evaluate(scroll, [fresh, STEP] as const))
    // Warm-up steps are dropped only here, after the bare page has received their rows as well.
    // Both lists then grow together, so a time and its floor share an index, but there may be
    // fewer than `count` of them.
    if (step < 0) continue
    steps.push(time)
    bareSteps.push(...bareTime)
  }
  return { ...joined(steps), floor: bareSteps }
}
