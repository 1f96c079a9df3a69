export type Elements = string | Element | Iterable<Element> | null | undefined

/** The elements of a selector or of markup, or those given. */
export function selectElements(what: Elements): HTMLElement[] {
  if (typeof what !== "string") return [...(what instanceof Element ? [what] : (what ?? []))] as HTMLElement[]
  if (!what.trimStart().startsWith("<")) return [...document.querySelectorAll<HTMLElement>(what)]
  // Nothing in a template is loaded or run.
  const template = document.createElement("template")
  template.innerHTML = what
  return [...template.content.children] as HTMLElement[]
}
