/*
 * Checks a bulk move and its inverse on a small outline, then prints how long large trees take to
 * build and change, while a CPU profile covers the run. The speed test asserts nothing: its
 * results are the printed times. Its steps share one tree and build on each other, so their order
 * counts.
 */
import { expect, test, afterAll, beforeAll } from "vitest"
import { Session } from "node:inspector"
import { writeFileSync } from "node:fs"
const session = new Session(); session.connect()
beforeAll(() => { session.post("Profiler.enable"); session.post("Profiler.start") })
// The profile arrives in the callback of the stop request. The folder must exist, as writeFileSync
// doesn't create it.
afterAll(() => { session.post("Profiler.stop", (_e, r) => writeFileSync("/tmp/prof/a.json", JSON.stringify((r as any).profile))) })
import { outline, show, build } from "./scratch"
import { invertOperations } from "./invert"
import { errorReporting } from "../../org/errors/report"
errorReporting.config.reporter = { log: v => (v instanceof Error && console.error(v), v), warn: v => v, flush: async () => {} }

test("basics", () => {
  const tree = outline("a(b c) d e")
  expect(show(tree)).toBe("a(b c) d e")
  // Without e and b the top level is a, d. Priority 1 puts both between them in the order of the
  // id list, hence e before b.
  const [done] = tree.operationRunner.applyOperations([{ type: "bulk_move", data: { projectids_json: '["e","b"]', parentid: "None", priority: 1 }, client_timestamp: 7 }])
  expect(show(tree)).toBe("a(c) e b d")
  tree.operationRunner.applyOperations(invertOperations([done!]))
  expect(show(tree)).toBe("a(b c) d e")
})

const time = (name: string, f: () => void) => { const s = performance.now(); f(); console.log(name, (performance.now() - s).toFixed(1)) }

test("speed", () => {
  const records = Array.from({ length: 1000 }, (_, i) => ({ id: `p-${i}-000000000000`, nm: `name ${i}`, ch: Array.from({ length: 99 }, (_, j) => ({ id: `c-${i}-${j}-00000000`, nm: `child ${i} ${j}` })) }))
  let tree!: ReturnType<typeof build>
  time("build 100k", () => { tree = build(records) })
  const flat = Array.from({ length: 100_000 }, (_, i) => ({ id: `f-${i}-000000000000`, nm: `name ${i}` }))
  time("build 100k flat", () => { build(flat) })
  const deep: any = { id: "deep0" }
  let at = deep
  for (let i = 1; i < 5000; i++) { at.ch = [{ id: `deep${i}` }]; at = at.ch[0] }
  // Replaces the tree, so later steps use the short ids: 5,000 items in one chain and 1,000
  // parents with 99 children each, 105,000 in all.
  time("build deep", () => { tree = build([deep, ...records.map((r, i) => ({ id: `p${i}`, ch: Array.from({ length: 99 }, (_, j) => ({ id: `c${i}-${j}` })) }))]) })
  for (let i = 0; i < 5; i++) time("edit", () => { tree.applyLocalEdit(tree.getItemById("c5-5")!, `new${i}`, null, [], []) })
  time("edit deep", () => { tree.applyLocalEdit(tree.getItemById("deep4999")!, "new", null, [], []) })
  time("move", () => { tree.applyLocalMove(tree.getItemById("deep1")!, tree.getItemById("p3")!, 3) })
  // The move has put deep1 and its 4,998 descendants under p3, so this deletes deep0 alone and the
  // next step takes the long chain.
  time("delete deep", () => { tree.applyLocalDelete(tree.getItemById("deep0")!) })
  time("delete deep", () => { tree.applyLocalDelete(tree.getItemById("deep1")!) })
  time("undelete deep", () => { tree.applyLocalUndelete("deep1", tree.getItemById("p3")!, 0) })
  time("paste 10000", () => { tree.applyLocalBulkCreateChildren(tree.getItemById("p9")!, 3, Array.from({ length: 10_000 }, (_, i) => ({ nm: `x${i}` }))) })
  const items = tree.getItemById("p9")!.ch
  time("bulk move 10000", () => { tree.applyLocalBulkMove([...items], tree.getItemById("p10")!, 3) })
  const within = tree.getItemById("p10")!.ch
  // p10 now holds 99 + 10,099 children; 9,980 of them move up to place 1.
  time("bulk move 10000 within", () => { tree.applyLocalBulkMove(within.slice(20, 10000), tree.getItemById("p10")!, 1) })
  time("merge", () => {
    const transactions = Array.from({ length: 100 }, (_, i) => ({ id: i, client_timestamp: 9, ops: [{ type: "edit", data: { projectid: `c${i}-3`, name: "remote" }, client_timestamp: 9 }] }))
    console.log(tree.operationRunner.applyConcurrentRemoteOperationTransactionsOrRefreshProjectTree(transactions, null), tree.getPendingOperationList().length)
  })
})
