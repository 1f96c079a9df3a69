import { spawnSync } from "node:child_process"
import { readdirSync, readFileSync } from "node:fs"
import react from "@vitejs/plugin-react"
import { defineConfig, type Plugin, type Rolldown } from "vite"
import { globalSettingsScript, readPageSettings } from "./src/org/util/global-settings.ts"

const dist = process.env.PLORIN_DIST ?? "dist"

/** A program that runs in Node: the service, the desktop host and its preload script. */
const node = (input: Record<string, string>, format: "es" | "cjs") => ({
  consumer: "server" as const,
  build: {
    outDir: `${dist}/node`,
    // The preload script is built last, into the same folder.
    emptyOutDir: format === "es",
    copyPublicDir: false,
    target: "node20",
    minify: false,
    rolldownOptions: {
      input,
      external: ["electron"],
      output: {
        format,
        entryFileNames: format === "es" ? "[name].js" : "[name].cjs",
        // Beside the entries: code finds the page and the other programs from its own folder, whichever file it ends in.
        chunkFileNames: "[name]-[hash].js",
      },
    },
  },
})

// Everything that isn't the page's own goes to the service, so that the page talks to its own origin only.
const service = process.env.PLORIN_SERVICE || `http://localhost:${process.env.PLORIN_PORT || 7420}`
const publicUrl = process.env.PLORIN_ADDRESS || service

/** Every server of the page writes this script. */
const globalSettings: Plugin = {
  name: "global-settings",
  configureServer({ middlewares }) {
    middlewares.use("/global-settings.js", (_request, response) => {
      response.setHeader("content-type", "text/javascript")
      response.end(globalSettingsScript({ ...readPageSettings(process.env), publicUrl }))
    })
  },
}

/** Whether static imports lead to the module from the entry or from a feature. All else loads when it is asked for. */
function isNeededAtStart(id: string, graph: Rolldown.ChunkingContext): boolean {
  const reached = new Set([id])
  for (const each of reached) {
    const module = graph.getModuleInfo(each)
    if (!module) continue
    const isFeature = module.dynamicImporters.some(importer => importer.endsWith("/provider-list.ts"))
    // The features of the touch layout are asked for on touch screens only.
    if (module.isEntry || (isFeature && !/\/mobile(\/index)?\.tsx?$/.test(each))) return true
    for (const importer of module.importers) reached.add(importer)
  }
  return false
}

const startChunk = (name: string, test: RegExp): Rolldown.CodeSplittingGroup => ({
  name: (id, graph) => (isNeededAtStart(id, graph) ? name : null),
  debugName: name,
  test,
})

/** Names the files of the screens that load on demand, in a tag of the page. `src/doc/start/prefetch.ts` reads it. */
const onDemandFiles: Plugin = {
  name: "on-demand-files",
  transformIndexHtml(_html, { bundle = {} }) {
    const chunks = Object.values(bundle).filter(file => file.type === "chunk")
    const withImports = (first: Rolldown.OutputChunk[]) => {
      const names = new Set(first.map(chunk => chunk.fileName))
      for (const name of names) for (const each of chunks.find(c => c.fileName === name)?.imports ?? []) names.add(each)
      return names
    }
    const atStart = withImports(chunks.filter(chunk => chunk.isEntry))
    const screens = chunks.filter(
      ({ isDynamicEntry, moduleIds }) =>
        isDynamicEntry &&
        moduleIds.some(id => id.includes("/src/") && !id.includes("/node_modules/")) &&
        !moduleIds.some(id => /\/src\/.*\/(guides\/content\/|mobile[/.])/.test(id)),
    )
    const content = [...withImports(screens)].filter(name => !atStart.has(name)).join(" ")
    return [{ tag: "meta", attrs: { name: "on-demand-files", content }, injectTo: "head" }]
  },
}

/** The page carries the licences of the packages that it contains, as these ask for. */
const licences: Plugin = {
  name: "licences",
  applyToEnvironment: ({ name }) => name === "client",
  generateBundle() {
    const folders = new Set(
      [...this.getModuleIds()].flatMap(id => /^\0?(.*\/node_modules\/(@[^/]+\/)?[^/]+)/.exec(id)?.[1] ?? []),
    )
    const texts = [...folders].sort().flatMap(folder => {
      const file = readdirSync(folder).find(name => /^(licen[cs]e|copying)/i.test(name))
      const { name, version, license } = JSON.parse(readFileSync(`${folder}/package.json`, "utf8"))
      return `${name} ${version} (${license})\n\n${file ? readFileSync(`${folder}/${file}`, "utf8").trim() : ""}`
    })
    this.emitFile({ type: "asset", fileName: "licences.txt", source: texts.join(`\n\n${"-".repeat(80)}\n\n`) })
  },
}

const { version } = JSON.parse(readFileSync("package.json", "utf8"))
// A copy of the sources may come without its repository, or onto a machine without git.
const commit = spawnSync("git", ["rev-parse", "--short=9", "HEAD"], { encoding: "utf8" }).stdout?.trim() || "unknown"

export default defineConfig({
  define: { PLORIN_BUILD: JSON.stringify({ version, commit, date: new Date().toISOString() }) },
  plugins: [react(), globalSettings, onDemandFiles, licences],
  base: "/",
  worker: { format: "es" },
  builder: {},
  server: {
    port: 5173,
    strictPort: true,
    proxy: {
      "^/(?!$|[?]|@|src/|node_modules/|media/|index\\.html|kit)": {
        target: service,
        ws: true,
        headers: { origin: publicUrl },
        changeOrigin: true,
      },
    },
  },
  environments: {
    client: {
      build: {
        outDir: `${dist}/page`,
        emptyOutDir: true,
        // The oldest browsers that index.html lets in, as the README says.
        target: ["chrome110", "firefox115", "safari16.4"],
        sourcemap: true,
        // Nearly all of it is needed at the start, and each file more costs the main thread time.
        modulePreload: false,
        chunkSizeWarningLimit: 2000,
        rolldownOptions: {
          // Features are imported dynamically, so that one that fails to load costs only itself, and yet are one file.
          checks: { ineffectiveDynamicImport: false },
          output: {
            keepNames: true,
            codeSplitting: {
              groups: [startChunk("libraries", /node_modules/), startChunk("plorin", /\/src\//)],
            },
          },
        },
      },
    },
    node: node(
      {
        service: "src/service/main.ts",
        host: "src/host/start.ts",
        serve: "src/host/serve.ts",
        electron: "src/host/electron.ts",
        packaged: "src/host/packaged.ts",
      },
      "es",
    ),
    preload: node({ preload: "src/host/preload.ts" }, "cjs"),
  },
})
