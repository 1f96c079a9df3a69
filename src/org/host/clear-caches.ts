/** Deletes what service workers kept of the page. Another user may log in next. */
export async function clearCaches(): Promise<void> {
  if (!("serviceWorker" in navigator) || !globalThis.caches) return
  await Promise.all((await caches.keys()).map(name => caches.delete(name)))
}
