import type { OutlinePage } from "./outline-page"

/** The owner shares the first item by a link that allows editing, and the follower adds it to the own outline. */
export async function shareFirstItem(owner: OutlinePage, follower: OutlinePage): Promise<{ token: string }> {
  const token: string = await owner.page.evaluate(() => {
    const { item } = document.querySelector<any>(".page .project .project .content").editor
    ;(globalThis as any).ioc("undo").batch.sync(() => {
      item.applyLocalShare()
      item.projectTree.applyLocalAddSharedUrl(item, 2)
    })
    return item.sharedInfo.getUrlAccessToken()
  })
  await owner.served()
  const { share_id } = await follower.client.post("/get-share-id/", { access_token: token })
  await follower.client.post("/add_shared_subtree", { share_id })
  await follower.reload()
  await follower.page.locator(".project.addedShared").first().waitFor()
  return { token }
}
