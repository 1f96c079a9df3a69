import { generateGuid } from "../util/guid"

const KEY = "deviceId"
let deviceId: string | undefined

/** Tells this device's events from others' and says nothing about its user: a random text, kept where the page can. */
export function getDeviceId(): string {
  deviceId ??= globalThis.document ? keptId() : "node-js"
  return deviceId
}

function keptId(): string {
  let id = generateGuid()
  try {
    id = localStorage.getItem(KEY) ?? id
    localStorage.setItem(KEY, id)
  } catch {
    // Storage is full or forbidden: the id lasts as long as the page.
  }
  return id
}
