// Measures speed with large outlines: npm run bench -- [page] [model] [service] [--items 100000] [--runs 60]
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { exitOnFailure } from "./settings.mjs"
import { chromium, prepare, root } from "./setup.mjs"

exitOnFailure(async () => {
  await prepare(chromium)
  // Installed only now.
  const { build: bundle } = await import("vite")
  const folder = join(root, "node_modules", ".bench")
  await bundle({
    root,
    configFile: false,
    logLevel: "warn",
    build: {
      ssr: "bench/main.ts",
      outDir: folder,
      target: "node20",
      minify: false,
      copyPublicDir: false,
      rolldownOptions: { output: { entryFileNames: "main.js" } },
    },
  })
  await import(pathToFileURL(join(folder, "main.js")).href)
})
