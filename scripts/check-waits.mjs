// Refuses code that moves the caret, the page or the selection after a wait: by then the user may be writing elsewhere.
// What `view.beforeWait` answers may do it, since it does nothing once the user has acted.
//
// It knows the functions that move something by their names, and sees neither what others call in turn nor variables.
import { readdirSync, readFileSync } from "node:fs"
import { join, resolve } from "node:path"
import { parseSync } from "vite"

const source = resolve(import.meta.dirname, "..", "src")
const MOVES = new RegExp(
  `^(${[
    // Of the guides, which look for themselves whether somebody writes.
    "focus(?!Newest)([A-Z]\\w*)?",
    "(set|put|return)Caret\\w*|returnTo|goOnBeside|editNote|insert(Accessory)?Text|blurFocused\\w+",
    "addChild|addItemTo\\w+|create\\w+After|select(ItemName|NodeContents)|\\w+ItemSelection|\\w+(To|From)Selection",
    "navigate\\w*|zoomTo|scrollRowsIntoView|restore\\w+State\\w*|(run|exit)Search|(toggle|replace)SearchTerm",
  ].join("|")})$`,
)
const WAITS = /^(setTimeout|setInterval|requestAnimationFrame|requestIdleCallback|debounce|then|catch|finally)$/
/** The page starts or ends there, nobody looks at it, or a form covers it. */
const APART =
  /^(testing|service|host|workers|org\/storage|doc\/start|doc\/systems\/(auth|settings))\b|\.test\.|log-out|page\/reload/

/** @param {any} node */
const nameOf = node => node?.name ?? node?.property?.name
/** A function that moves something, or that answers one which does. @param {any} node @returns {string | undefined} */
const moveIn = node => (node?.type === "CallExpression" ? moveIn(node.callee) : MOVES.exec(nameOf(node) ?? "")?.[0])

/** @type {string[]} */
const faults = []
for (const file of readdirSync(source, { recursive: true, encoding: "utf8" })) {
  const path = file.replaceAll("\\", "/")
  if (!/\.tsx?$/.test(path) || APART.test(path)) continue
  const code = readFileSync(join(source, file), "utf8")
  if (!/\bawait\b|setTimeout|setInterval|request\w+\(|debounce|\.then\(/.test(code)) continue
  /** What was made by `view.beforeWait()`. */
  const guards = new Set([...code.matchAll(/(\w+) = (?:view\.)?beforeWait\(\)/g)].map(([, name]) => name))

  /** @param {any} node @param {string | undefined} move */
  const report = ({ start }, move) => {
    if (move) faults.push(`src/${path}:${code.slice(0, start).split("\n").length}: ${move} after a wait`)
  }

  /**
   * In the order of the source. A function that is called at once belongs to its surroundings, so only those that wait
   * are told apart.
   * @param {any} node
   * @param {{ hasWaited: boolean }} flow
   */
  const visit = (node, flow) => {
    if (Array.isArray(node)) for (const each of node) visit(each, flow)
    const name = node?.type === "CallExpression" ? nameOf(node.callee) : undefined
    if (!node?.type || guards.has(name)) return
    if (name && flow.hasWaited) report(node, moveIn(node.callee))
    const inner = /Function/.test(node.type) ? { ...flow } : flow
    for (const [key, value] of Object.entries(node)) {
      const waits = key === "arguments" && WAITS.test(name ?? "")
      // A function that is handed over by its name is called after the wait.
      if (waits) for (const each of value) if (!/Call|Function/.test(each.type)) report(each, moveIn(each))
      if (value && typeof value === "object") visit(value, waits ? { hasWaited: true } : inner)
    }
    if (node.type === "AwaitExpression") flow.hasWaited = true
  }
  visit(parseSync(file, code).program.body, { hasWaited: false })
}

if (faults.length) {
  console.error(
    `${faults.join("\n")}\nThe user may be writing elsewhere by then: see beforeWait in src/org/ports/view.ts.`,
  )
  process.exit(1)
}
