import react from "@vitejs/plugin-react"
import { defineConfig, type Plugin } from "vite"
import { globalSettingsScript } from "./src/org/util/global-settings.ts"

/** A program that runs in Node: the service, the desktop host and its preload script. */
const node = (input: Record<string, string>, format: "es" | "cjs") => ({
  consumer: "server" as const,
  build: {
    outDir: "dist/node",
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
      response.end(globalSettingsScript({ publicUrl }))
    })
  },
}

export default defineConfig({
  plugins: [react(), globalSettings],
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
        outDir: process.env.PLORIN_PAGE ?? "dist/page",
        target: "esnext",
        sourcemap: true,
        // Nearly all of it is needed at the start, and each file more costs the main thread time.
        modulePreload: false,
        chunkSizeWarningLimit: 2000,
        rolldownOptions: {
          // All of src is one piece, so no dynamic import moves anything.
          checks: { ineffectiveDynamicImport: false },
          output: {
            keepNames: true,
            codeSplitting: {
              groups: [
                { name: "libraries", test: /node_modules/ },
                { name: "plorin", test: /\/src\// },
              ],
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
