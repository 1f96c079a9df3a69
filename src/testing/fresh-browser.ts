import { cdp } from "vitest/browser"

// Test files run one after the other in the same browser profile, and some start the whole app there.
localStorage.clear()
sessionStorage.clear()
for (const { name } of await indexedDB.databases()) {
  await new Promise(done => {
    const request = indexedDB.deleteDatabase(name!)
    request.onsuccess = request.onerror = done
  })
}

// The pointer is still where the last file has clicked, and would open whatever appears under it.
await cdp().send("Input.dispatchMouseEvent", { type: "mouseMoved", x: -1, y: -1 })
