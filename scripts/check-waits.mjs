// Refuses code that moves the caret, the page or the selection after a wait: by then the user may be writing elsewhere.
// What `view.beforeWait` answers may do it, since it does nothing once the user has acted.
import { readdirSync, readFileSync } from "node:fs"
import { join, resolve } from "node:path"
import { parseSync } from "vite"

const source = resolve(import.meta.dirname, "..", "src")
const MOVES =
  /^(setCaretInContent|selectItemName|focus(Name|ItemName\w*|First\w*|Last\w*|After|Before)|zoomTo|navigate\w*|runSearch|toggleSearchTerm|restore\w*ViewState\w*|restoreSelectionState|blurFocused\w*|reload\w*)$/
const WAITS = /^(setTimeout|setInterval|requestAnimationFrame|requestIdleCallback|debounce|then|catch|finally)$/
/** The page starts or ends there, or nobody looks at it. */
const APART = /^(testing|service|host|workers|doc\/start|org\/storage)\b|\.test\.|log-out|page\/reload/

/** @param {any} node */
const nameOf = node => node?.name ?? node?.property?.name

/** @type {string[]} */
const faults = []
for (const file of readdirSync(source, { recursive: true, encoding: "utf8" })) {
  const path = file.replaceAll("\\", "/")
  if (!/\.tsx?$/.test(path) || APART.test(path)) continue
  const code = readFileSync(join(source, file), "utf8")
  if (/\bawait\b|setTimeout|setInterval|request\w+\(|debounce|\.then\(/.test(code)) findFaults(path, code)
}

/** @param {string} path @param {string} code */
function findFaults(path, code) {
  /** What was made by `view.beforeWait()`. */
  const guards = new Set([...code.matchAll(/(\w+) = view\.beforeWait\(\)/g)].map(([, name]) => name))

  /** @param {any} node @param {string} name */
  const report = ({ start }, name) =>
    faults.push(`src/${path}:${code.slice(0, start).split("\n").length}: ${name} after a wait`)

  /**
   * In the order of the source. A function that is called at once belongs to its surroundings, so only those that wait
   * are told apart.
   * @param {any} node
   * @param {{ hasWaited: boolean }} flow
   */
  const visit = (node, flow) => {
    if (Array.isArray(node)) for (const each of node) visit(each, flow)
    if (!node?.type) return
    const name = node.type === "CallExpression" ? nameOf(node.callee) : undefined
    if (guards.has(name)) return
    if (name && MOVES.test(name) && flow.hasWaited) report(node, name)
    const isFunction = /Function/.test(node.type)
    const inner = isFunction ? { hasWaited: flow.hasWaited } : flow
    for (const [key, value] of Object.entries(node)) {
      if (key === "arguments" && WAITS.test(name ?? "")) {
        visit(value, { hasWaited: true })
        // A function that is handed over is called after the wait.
        for (const each of value) if (MOVES.test(nameOf(each) ?? "")) report(each, nameOf(each))
      } else if (typeof value === "object" && value) visit(value, inner)
    }
    if (node.type === "AwaitExpression") flow.hasWaited = true
  }
  visit(parseSync(path, code).program.body, { hasWaited: false })
}

if (faults.length) {
  console.error(faults.join("\n"))
  console.error(
    `${faults.length} places move what the user may be using by then: see beforeWait in src/org/ports/view.ts.`,
  )
  process.exit(1)
}
