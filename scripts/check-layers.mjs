// Refuses imports that break the table of layers (layers.json), circles of imports, and folders that the table lacks.
// Type-only imports are free; tests and src/testing may import anything, and nothing imports them.
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { dirname, join, relative, resolve, sep } from "node:path"

const root = resolve(import.meta.dirname, "..")
const source = join(root, "src")
/** @type {{ layers: string[][], apart: Record<string, string[]>, doors: string[] }} */
const table = JSON.parse(readFileSync(join(import.meta.dirname, "layers.json"), "utf8"))

/** @param {string} path @param {string} prefix */
const within = (path, prefix) => path === prefix || path.startsWith(`${prefix}/`)

/** @param {string} path */
const layerOf = path => table.layers.findIndex(folders => folders.some(folder => within(path, folder)))

/** A path's first two names, which tell its layer. @param {string} path */
const folderOf = path => path.split("/", 2).join("/")

/** @param {string} path */
const pluginOf = path => /^doc\/plugins\/[^/]+/.exec(path)?.[0]

/** @param {string} path */
const apartFolder = path => Object.keys(table.apart).find(folder => within(path, folder))

/** @param {string} from @param {string} to @returns {string | undefined} */
function refusal(from, to) {
  if (within(to, "testing")) return "only tests import src/testing"
  const [fromFolder, toFolder] = [apartFolder(from), apartFolder(to)]
  if (fromFolder) {
    const allowed = [fromFolder, ...(table.apart[fromFolder] ?? [])]
    return allowed.some(prefix => within(to, prefix))
      ? undefined
      : `${fromFolder} may import only ${allowed.join(", ")}`
  }
  if (toFolder) return table.doors.some(door => within(to, door)) ? undefined : `${toFolder} is apart`
  if (pluginOf(to) && pluginOf(to) !== pluginOf(from) && from !== "doc/start/provider-list") {
    return "only the provider list imports a plug-in's code"
  }
  const fromLayer = layerOf(from)
  return fromLayer >= 0 && layerOf(to) > fromLayer ? "imports upwards" : undefined
}

/** Value imports of a file: static, re-exports and dynamic ones. @param {string} text */
function importsOf(text) {
  const code = text.replace(/\/\*[\s\S]*?\*\//g, "").replace(/^\s*\/\/.*$/gm, "")
  /** @type {{ target: string, dynamic: boolean }[]} */
  const found = []
  for (const [, clause = "", target = ""] of code.matchAll(
    /^\s*(?:import|export)\s+((?:(?!\n\s*(?:import|export)\b)[^"'`;])*?)\s*from\s*["']([^"']+)["']/gm,
  )) {
    const onlyTypes = /^type\b/.test(clause) || /^\{(\s*type\s+[^,}]+,?)+\s*\}$/.test(clause)
    if (!onlyTypes) found.push({ target, dynamic: false })
  }
  for (const [, target = ""] of code.matchAll(/^\s*import\s*["']([^"']+)["']/gm)) found.push({ target, dynamic: false })
  for (const [, target = ""] of code.matchAll(/\bimport\(\s*["']([^"']+)["']\s*\)/g))
    found.push({ target, dynamic: true })
  return found
}

/** @param {string} file @param {string} target */
function resolveImport(file, target) {
  if (!target.startsWith(".")) return undefined
  const base = resolve(dirname(file), target.replace(/\?.*$/, ""))
  return [base, `${base}.ts`, `${base}.tsx`, join(base, "index.ts"), join(base, "index.tsx")].find(
    candidate => /\.tsx?$/.test(candidate) && existsSync(candidate),
  )
}

/** @param {string} file */
const pathOf = file =>
  relative(source, file)
    .split(sep)
    .join("/")
    .replace(/\.tsx?$/, "")
    .replace(/\/index$/, "")

/** @type {string[]} */
const faults = []
/** @type {Map<string, string[]>} */
const graph = new Map()
for (const name of existsSync(source) ? readdirSync(source, { recursive: true, encoding: "utf8" }) : []) {
  const file = join(source, name)
  if (!/\.tsx?$/.test(name) || /\.test\.tsx?$/.test(name) || /\.d\.ts$/.test(name) || within(pathOf(file), "testing"))
    continue
  const from = pathOf(file)
  const targets = []
  for (const { target, dynamic } of importsOf(readFileSync(file, "utf8"))) {
    const found = resolveImport(file, target)
    if (!found) continue
    const to = pathOf(found)
    const why = refusal(from, to)
    if (why) faults.push(`src/${from} → ${to}: ${why}`)
    if (!dynamic) targets.push(to)
  }
  graph.set(from, targets)
}

for (const entry of [...table.layers.flat(), ...Object.keys(table.apart), ...Object.values(table.apart).flat()]) {
  if (entry !== folderOf(entry)) faults.push(`${entry} is deeper than two names: move the folder instead`)
}
const homeless = [...graph.keys()].filter(path => layerOf(path) < 0 && !apartFolder(path))
for (const folder of new Set(homeless.map(folderOf))) faults.push(`src/${folder} has no line in the table`)

/** @type {Set<string>} */
const done = new Set()
/** @param {string} path @param {string[]} road */
function findCircle(path, road) {
  const at = road.indexOf(path)
  if (at >= 0) {
    faults.push(`circle: ${[...road.slice(at), path].join(" → ")}`)
    return
  }
  if (done.has(path)) return
  for (const next of graph.get(path) ?? []) findCircle(next, [...road, path])
  done.add(path)
}
for (const path of graph.keys()) findCircle(path, [])

if (faults.length) {
  console.error(faults.join("\n"))
  console.error(`${faults.length} faults against the table of layers (scripts/layers.json).`)
  process.exit(1)
}
