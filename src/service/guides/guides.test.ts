/*
 * Tests the guide routes against one service, started once and asked within the process.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import type { GuideListing } from "../../doc/model/guide"
import { TestService } from "../../testing/service"

let world: TestService
beforeAll(async () => {
  world = await TestService.start()
})
afterAll(() => world.close())

const get = (path: string) => world.service.request(new Request(`http://localhost/api/${path}`))

test("everybody can list the published guides and load each by the name that the list gives", async () => {
  const { data: listed } = (await (await get("g/pl")).json()) as { data: GuideListing[] }
  expect(listed.filter(({ slug }) => slug.startsWith("browser-")).length).toBeGreaterThanOrEqual(6)
  // Guides are loaded by slug alone, so the second of two alike would be out of reach.
  expect(new Set(listed.map(({ slug }) => slug)).size).toBe(listed.length)
  for (const { owner, slug } of listed) {
    // The slash at the end matches too, as the app's router isn't strict.
    const { data: steps } = await (await get(`g/${owner.nickname}/${slug}/`)).json()
    expect(steps[0].triggers[0].triggerType).toBe("stepInitialized")
  }
})

// "constructor" exists on every plain object, yet must not pass for an owner.
test.each(["g/pl/nothing/", "g/constructor/browser-journal/", "nothing/"])("%s is not found", async path => {
  expect((await get(path)).status).toBe(404)
})
