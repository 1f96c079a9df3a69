// Refuses code that moves the caret, the page or the selection after a wait: by then the user may be writing elsewhere.
// What `view.beforeWait` answers may do it, since it does nothing once the user has acted.
//
// It judges a call by the module that the function comes from, and every `.focus()`. It doesn't see what a function of any
// other module calls in turn, nor what is kept in a variable or asked for by a key.
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { dirname, join, relative, resolve } from "node:path"
import { parseSync } from "vite"

const source = resolve(import.meta.dirname, "..", "src")
/** What these modules and folders export moves something … */
const MOVERS = [
  "doc/commands/completion/caret-refuge",
  "doc/commands/items/create-item",
  "doc/commands/location",
  "doc/commands/page/reload",
  "doc/commands/selection",
  "doc/commands/zoom",
  "doc/search/actions",
  "editor/caret",
  "editor/content",
  "org/ports/view",
]
/** … but for functions that only tell, note or keep something. */
const HARMLESS =
  /^((get|is|has|can|holds|save|keep|until|before|remember)[A-Z]\w*|note[A-Z](?!eighbour)\w*|settle|hiddenWith|offsetBefore|spareTextAtCaret|deselectWhatLeft|startSavingViewStates)$/
const WAITS = /^(setTimeout|setInterval|requestAnimationFrame|requestIdleCallback|debounce|then|catch|finally)$/
/** The page starts or ends there, nobody looks at it, or a form covers it. */
const APART =
  /^(testing|service|host|workers|doc\/start|org\/storage|doc\/systems\/(auth|settings))\b|\.test\.|log-out|page\/reload/
/** These look for themselves whether the user is still there. */
const CAREFUL = new Set([
  "doc/commands/keys/content/table.ts: startItemSelectionWithProject",
  "doc/commands/selection/select-by-click.ts: blurAndClearTextSelection",
  "doc/search/actions.ts: clearSearch",
])

/** @param {any} node */
const nameOf = node => node?.name ?? node?.property?.name

/** @type {Map<string, any[]>} */
const parsed = new Map()
/** The statements of a file. @param {string} file @returns {any[]} */
function statementsOf(file) {
  let body = parsed.get(file)
  if (!body) parsed.set(file, (body = parseSync(file, readFileSync(file, "utf8")).program.body))
  return body
}

/** @param {string} file @param {string} target */
function resolveImport(file, target) {
  const base = resolve(dirname(file), target)
  return target.startsWith(".")
    ? [`${base}.ts`, `${base}.tsx`, join(base, "index.ts"), join(base, "index.tsx")].find(path => existsSync(path))
    : undefined
}

/**
 * The module that declares what a file exports under this name, as a path in `src`.
 * @param {string | undefined} file @param {string} name @returns {string | undefined}
 */
function originOf(file, name) {
  if (!file) return undefined
  for (const { type, source: from, specifiers = [], declaration } of statementsOf(file)) {
    if (type === "ExportAllDeclaration") {
      const found = originOf(resolveImport(file, from.value), name)
      if (found) return found
    }
    if (type !== "ExportNamedDeclaration") continue
    const passedOn = specifiers.find((/** @type {any} */ each) => nameOf(each.exported) === name)
    if (passedOn && from) return originOf(resolveImport(file, from.value), nameOf(passedOn.local))
    const declared = [declaration, ...(declaration?.declarations ?? [])].some(each => each?.id?.name === name)
    if (passedOn || declared)
      return relative(source, file)
        .replaceAll("\\", "/")
        .replace(/\.tsx?$/, "")
  }
  return undefined
}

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
  const file = join(source, path)
  /** @type {Map<string, string | undefined>} */
  const origins = new Map()
  for (const { type, source: from, specifiers } of statementsOf(file)) {
    if (type !== "ImportDeclaration") continue
    for (const { imported, local } of specifiers) {
      if (imported) origins.set(local.name, originOf(resolveImport(file, from.value), nameOf(imported)))
    }
  }

  /**
   * The name of a function that moves something: one of a module above, a port's member, or the answer of one.
   * @param {any} node @returns {string | undefined}
   */
  const moveIn = node => {
    if (node?.type === "CallExpression") return moveIn(node.callee)
    const name = nameOf(node)
    if (node?.type === "MemberExpression" && name === "focus") return name
    const owner = node?.type === "MemberExpression" ? node.object : node
    if (owner?.type !== "Identifier" || HARMLESS.test(name)) return undefined
    const origin = origins.has(owner.name) ? origins.get(owner.name) : originOf(file, owner.name)
    return MOVERS.some(mover => origin === mover || origin?.startsWith(`${mover}/`)) ? name : undefined
  }

  /** What was made by `view.beforeWait()`. */
  const guards = new Set([...code.matchAll(/(\w+) = view\.beforeWait\(\)/g)].map(([, name]) => name))

  /** @param {any} node @param {string} name */
  const report = ({ start }, name) => {
    if (CAREFUL.has(`${path}: ${name}`)) return
    faults.push(`src/${path}:${code.slice(0, start).split("\n").length}: ${name} after a wait`)
  }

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
    const move = node.type === "CallExpression" && flow.hasWaited ? moveIn(node.callee) : undefined
    if (move) report(node, move)
    const isFunction = /Function/.test(node.type)
    const inner = isFunction ? { hasWaited: flow.hasWaited } : flow
    for (const [key, value] of Object.entries(node)) {
      if (key === "arguments" && WAITS.test(name ?? "")) {
        visit(value, { hasWaited: true })
        // A function that is handed over is called after the wait.
        for (const each of value) {
          const handedOver = /^(Identifier|MemberExpression)$/.test(each.type) ? moveIn(each) : undefined
          if (handedOver) report(each, handedOver)
        }
      } else if (typeof value === "object" && value) visit(value, inner)
    }
    if (node.type === "AwaitExpression") flow.hasWaited = true
  }
  visit(statementsOf(file), { hasWaited: false })
}

if (faults.length) {
  console.error(faults.join("\n"))
  console.error(
    `${faults.length} places move what the user may be using by then: see beforeWait in src/org/ports/view.ts.`,
  )
  process.exit(1)
}
