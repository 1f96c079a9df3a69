let isAvailable: boolean | undefined
let isAccessDenied: boolean | null = null

/** The browser has a local storage that keeps what is written. Found out once. */
export function isLocalStorageAvailable(): boolean {
  isAvailable ??= probe()
  return isAvailable
}

/** Whether the browser refused access; null before the probe. */
export function localStorageAccessDenied(): boolean | null {
  return isAccessDenied
}

function probe(): boolean {
  isAccessDenied = false
  const key = "localStorageTestKey"
  let storage: Storage | null | undefined
  try {
    storage = globalThis.localStorage
  } catch {
    isAccessDenied = true
  }
  try {
    if (!storage) return false
    storage.setItem(key, "dummy")
    const works = storage.getItem(key) === "dummy"
    storage.removeItem(key)
    return works
  } catch {
    return false
  }
}
