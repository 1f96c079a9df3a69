/** Calls a function of the page by its path from the global scope. Runs there as text: it may use nothing from outside. */
export function callByPath(path: string, data: unknown[]): unknown {
  let owner: any
  let found: any = globalThis
  for (const name of path.split(".")) {
    owner = found
    found = owner?.[name]
  }
  return typeof found === "function" ? found.apply(owner, data) : undefined
}
