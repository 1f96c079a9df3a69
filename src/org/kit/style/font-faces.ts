import { reportLog } from "../../errors/report"

const styleSheets = import.meta.glob<string>(
  [
    "./@fontsource-variable/{inter,gelasio,source-code-pro,open-sans}/wght{,-italic}.css",
    "./@fontsource/{courier-prime,opendyslexic}/{400,700}{,-italic}.css",
  ],
  { base: "/node_modules", query: "?inline", import: "default", exhaustive: true },
)

interface Relative {
  /** Fonts of the machine that do as well. */
  spares?: string[]
  /** The family's name in the package's style sheets. */
  name: string
  package: string
}

/** A free relative of each family that not every machine has. */
const relatives: Record<string, Relative> = {
  "Helvetica Neue": { name: "Inter Variable", package: "inter" },
  Georgia: { name: "Gelasio Variable", package: "gelasio" },
  Courier: { name: "Courier Prime", package: "courier-prime" },
  "open-dyslexic": { name: "OpenDyslexic", package: "opendyslexic" },
  "Andale Mono": { name: "Source Code Pro Variable", package: "source-code-pro", spares: ["Menlo"] },
  "Lucida Grande": { name: "Open Sans Variable", package: "open-sans", spares: ["Lucida Sans Unicode"] },
}

const supplied = new Map<string, Promise<void>>()

/**
 * Gives the first family of a list to machines that lack it: a relative from our own files takes its name, so the look
 * that the user chose shows everywhere, offline too. The files load only when a family is chosen.
 */
export function supplyFonts(fontFamily: string): Promise<void> {
  const family = fontFamily.split(",")[0]!.replaceAll(/['"]/g, "").trim()
  const relative = relatives[family]
  if (!relative) return Promise.resolve()
  let done = supplied.get(family)
  if (!done) {
    done = supply(family, relative).catch(error => {
      // Asked again at the next choice: the files may only have been out of reach.
      supplied.delete(family)
      reportLog(error)
    })
    supplied.set(family, done)
  }
  return done
}

async function supply(family: string, relative: Relative): Promise<void> {
  const { name, spares = [] } = relative
  const there = await Promise.all([family, ...spares].map(isInstalled))
  if (there.includes(true)) return
  const paths = Object.keys(styleSheets).filter(path => path.includes(`/${relative.package}/`))
  const texts = await Promise.all(paths.map(path => styleSheets[path]!()))
  const style = document.createElement("style")
  style.dataset.font = family
  style.textContent = texts.map(text => text.replaceAll(name, family)).join("\n")
  document.head.append(style)
}

async function isInstalled(font: string): Promise<boolean> {
  try {
    await new FontFace("probe", `local("${font}")`).load()
    return true
  } catch {
    return false
  }
}
