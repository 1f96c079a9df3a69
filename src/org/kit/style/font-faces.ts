import { reportLog } from "../../errors/report"

interface Relative {
  /** Fonts of the machine that do as well. */
  spares?: string[]
  /** The family's name in the package's style sheets. */
  name: string
  sheets(): Promise<{ default: string }>[]
}

/** A free relative of each family that not every machine has. */
const relatives: Record<string, Relative> = {
  "Helvetica Neue": {
    name: "Inter Variable",
    sheets: () => [
      import("@fontsource-variable/inter/wght.css?inline"),
      import("@fontsource-variable/inter/wght-italic.css?inline"),
    ],
  },
  Georgia: {
    name: "Gelasio Variable",
    sheets: () => [
      import("@fontsource-variable/gelasio/wght.css?inline"),
      import("@fontsource-variable/gelasio/wght-italic.css?inline"),
    ],
  },
  Courier: {
    name: "Courier Prime",
    sheets: () => [
      import("@fontsource/courier-prime/400.css?inline"),
      import("@fontsource/courier-prime/400-italic.css?inline"),
      import("@fontsource/courier-prime/700.css?inline"),
      import("@fontsource/courier-prime/700-italic.css?inline"),
    ],
  },
  "open-dyslexic": {
    name: "OpenDyslexic",
    sheets: () => [
      import("@fontsource/opendyslexic/400.css?inline"),
      import("@fontsource/opendyslexic/400-italic.css?inline"),
      import("@fontsource/opendyslexic/700.css?inline"),
      import("@fontsource/opendyslexic/700-italic.css?inline"),
    ],
  },
  "Andale Mono": {
    spares: ["Menlo"],
    name: "Source Code Pro Variable",
    sheets: () => [
      import("@fontsource-variable/source-code-pro/wght.css?inline"),
      import("@fontsource-variable/source-code-pro/wght-italic.css?inline"),
    ],
  },
  "Lucida Grande": {
    spares: ["Lucida Sans Unicode"],
    name: "Open Sans Variable",
    sheets: () => [
      import("@fontsource-variable/open-sans/wght.css?inline"),
      import("@fontsource-variable/open-sans/wght-italic.css?inline"),
    ],
  },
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

async function supply(family: string, { spares = [], name, sheets }: Relative): Promise<void> {
  const there = await Promise.all([family, ...spares].map(isInstalled))
  if (there.includes(true)) return
  const texts = await Promise.all(sheets())
  const style = document.createElement("style")
  style.dataset.font = family
  style.textContent = texts.map(text => text.default.replaceAll(name, family)).join("\n")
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
