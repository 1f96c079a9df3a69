import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join, relative } from "node:path"
import { address, Refusal } from "./settings.mjs"
import { root } from "./setup.mjs"

/**
 * Fills a folder with a project for electron-builder: the built app, the packages that it loads, icons and settings.
 * The folder must lie outside the checkout, since SQLite is rebuilt in every node_modules above it too.
 * @param {string} folder @param {{ output: string, feed?: string }} options
 */
export function stage(folder, options) {
  const { name, productName, version, description, type, dependencies, devDependencies } = manifestOf(root)
  /** @param {string} path @param {(file: string) => boolean} [filter] */
  const copy = (path, filter) => cpSync(join(root, path), join(folder, path), { recursive: true, filter })

  copy("icons")
  copy(join("dist", "page"), file => !file.endsWith(".map"))
  const programs = join("dist", "node")
  copy(programs)

  // The page's packages are part of its build. The programs load theirs by name.
  const code = readdirSync(join(root, programs))
    .map(file => readFileSync(join(root, programs, file), "utf8"))
    .join("\n")
  const loaded = Object.keys(dependencies).filter(name => code.includes(`"${name}"`) || code.includes(`"${name}/`))
  // Electron for Linux brings the system's GLib, with which sharp's usual program never gives its memory back.
  const isLinux = process.platform === "linux"
  if (isLinux) loaded.push("@img/sharp-wasm32")
  // Compiled for Node, it would crash under Electron: better none, should the rebuild ever be left out.
  const compiled = join(root, "node_modules", "better-sqlite3", "build")
  for (const place of placesOf(loaded, root)) {
    if (!isLinux || !/@img.sharp-.*linux/.test(place)) copy(relative(root, place), file => file !== compiled)
  }

  const manifest = {
    name,
    productName,
    desktopName: `${name}.desktop`,
    version,
    description,
    author: productName,
    type,
    main: "dist/node/packaged.js",
    dependencies: Object.fromEntries(loaded.map(name => [name, dependencies[name]])),
    build: configuration({ ...options, electronVersion: devDependencies.electron }),
  }
  writeFileSync(join(folder, "package.json"), JSON.stringify(manifest, null, 2))
}

/** The address at which the packaged app looks for new versions, if there is one. */
export function updateFeed(env = process.env) {
  const feed = address("PLORIN_UPDATE_FEED", env.PLORIN_UPDATE_FEED)
  if (!feed) return undefined
  const { protocol, hostname } = new URL(feed)
  if (protocol === "https:" || hostname === "localhost") return feed
  throw new Refusal("PLORIN_UPDATE_FEED must begin with https://, or anybody on the way could send a program to run.")
}

/** @param {{ output: string, feed?: string, electronVersion: string }} options */
const configuration = ({ output, feed, electronVersion }) => ({
  // Systems know an installed app by this name. With another one, an update becomes a second app.
  appId: "app.plorin.desktop",
  electronVersion,
  directories: { output, buildResources: "icons" },
  files: ["dist", "!node_modules/better-sqlite3/{deps,src,build/Release/obj*,build/Release/test_*}{,/**}"],
  // Plain files: the service loads and serves them just as it does in a checkout, where it is tested.
  asar: false,
  npmRebuild: true,
  protocols: [{ name: "Plorin", schemes: ["plorin"] }],
  // Left open, a feed would be guessed from the environment.
  publish: feed ? { provider: "generic", url: feed } : null,
  // Updates come as the zip file.
  mac: { target: ["dmg", "zip"], icon: "mac.icns", category: "public.app-category.productivity" },
  win: { target: "nsis", icon: "windows.ico" },
  // The folder that this would delete holds the user's outlines.
  nsis: { deleteAppDataOnUninstall: false },
  // The default is an AppImage that needs libfuse2, which newer systems lack.
  toolsets: { appimage: "1.0.3" },
  linux: { target: "AppImage", icon: "linux.png", category: "Office", syncDesktopName: true },
  // Without the version: an update would rename the file, and whatever starts it would no longer find it.
  // biome-ignore lint/suspicious/noTemplateCurlyInString: electron-builder fills these in
  appImage: { artifactName: "${productName}-${arch}.${ext}" },
})

/**
 * The folders of these packages, as Node finds them from a folder, and of all that they need.
 * @param {string[]} names @param {string} from @param {Set<string>} found
 */
function placesOf(names, from, found = new Set(), areOptional = false) {
  for (const name of names) {
    let base = from
    while (base !== root && !existsSync(join(base, "node_modules", name))) base = dirname(base)
    const place = join(base, "node_modules", name)
    if (found.has(place) || (areOptional && !existsSync(place))) continue
    found.add(place)
    const { dependencies = {}, optionalDependencies = {} } = manifestOf(place)
    placesOf(Object.keys(dependencies), place, found)
    // Such as sharp's program: there is a package for each platform, and only this machine's is installed.
    placesOf(Object.keys(optionalDependencies), place, found, true)
  }
  return found
}

/** @param {string} folder */
const manifestOf = folder => JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
