/*
 * Drives the embedding feature in a real page, from switched off to drawn frames. Every https
 * request is answered with the same small document and its address noted, so the test can tell
 * both that nothing loads too early and exactly what loads in the end.
 */
import { expect, onTestFinished, test } from "vitest"
import { embedOrigins } from "../../../org/util/content-policy"
import { openOutline } from "../../../testing/app/outline-page"

/** Says how high it is, as the real post does, and tries to get at the outline. */
const standIn = `<body><script>
  parent.postMessage({ "twttr.embed": { method: "twttr.private.resize", params: [{ height: 321 }] } }, "*")
  const tries = [() => parent.document.title, () => (top.location = "https://example.org/")]
  document.body.append("refused: " + tries.filter(attempt => { try { attempt() } catch { return true } }).length)
</script>`

test("videos and posts load only when asked for, in frames that can't reach the page", async () => {
  const outline = await openOutline("a|")
  onTestFinished(() => outline.close())
  const { page, client } = outline
  const link = (href: string) => `<a href="${href}">link</a>`
  // In the third name the video is only the second link, and it must not be embedded.
  const names = [
    `video ${link("https://youtu.be/abc")}`,
    `post ${link("https://twitter.com/ann/status/123")}`,
    `second ${link("https://example.org")} ${link("https://youtu.be/second")}`,
  ]
  const records = names.map((nm, index) => ({ id: `0000000${index}-0000-0000-0000-000000000000`, nm }))
  await client.push([
    ["bulk_create", { parentid: "None", starting_priority: 1, project_trees: JSON.stringify(records) }],
  ])
  const loaded: string[] = []
  // This has to be in place before the feature is enabled, or an early request would go unnoticed.
  await outline.context.route(/^https:/, route => {
    loaded.push(route.request().url())
    return route.fulfill({ contentType: "text/html", body: standIn })
  })
  // Empties the search again, so that the next step sees the whole outline.
  const found = async (query: string) => {
    await page.evaluate(`ioc("search").search("${query}")`)
    const texts = await page.locator(".project.metaMatches > .name > .content").allInnerTexts()
    await page.evaluate(`ioc("search").search("")`)
    return texts
  }

  await page.getByText("second").waitFor()
  expect(await found("has:video")).toEqual([])
  await client.post("/features/enable/embedding_third_party", {})
  await page.locator(".name--with-embedder").first().waitFor()
  await expect.poll(() => found("has:video")).toEqual(["video link"])
  await expect.poll(() => found("has:tweet")).toEqual(["post link"])
  // The items already count as videos and posts here, yet no frame exists until the settings are
  // switched.
  expect([loaded, await page.locator("iframe").count()]).toEqual([[], 0])

  await page.evaluate(`ioc("settings:dialog")("Embed")`)
  for (const name of ["Embed YouTube videos", "Embed Tweets"]) await page.getByRole("switch", { name }).click()
  await outline.press("Escape")
  for (const title of ["YouTube video", "Tweet"]) {
    // Both attempts must have thrown inside the frame: reading the parent's title and leading the
    // top window away.
    await page.frameLocator(`iframe[title="${title}"]`).getByText("refused: 2").waitFor()
  }
  expect(loaded.sort()).toEqual([
    `${embedOrigins.post}/embed/Tweet.html?id=123&dnt=true`,
    `${embedOrigins.video}/embed/abc`,
  ])
  // The height the frame reported, in place of the 250 it starts with.
  await expect.poll(() => page.locator("iframe[title=Tweet]").boundingBox()).toMatchObject({ height: 321 })
})
