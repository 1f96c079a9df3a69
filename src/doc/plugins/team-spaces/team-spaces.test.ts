/*
 * Checks on simulated devices that the record of team spaces follows the service, whether the news
 * comes as operations or in a fresh copy, and that it outlasts a rewriting of the stored outline.
 * The setup shares the list first and turns it into a team space last, with `world.calm()` between
 * the stages.
 */
import { afterEach, beforeEach, expect, test } from "vitest"
import { followLink } from "../../../testing/chaos-actions"
import type { Device } from "../../../testing/device"
import { World } from "../../../testing/world"

let world: World
let ann: Device
let bob: Device
let list: string
const email = "bob@example.org"

// Bob follows ann's list by its link, and is an admin of it by an invitation. It is a team space.
beforeEach(async () => {
  world = await World.open()
  ann = await world.device("ann")
  bob = await world.device("bob")
  list = ann.page.create("None", 0, "team")
  const token = ann.page.shareByLink(list, 2)
  ann.page.shareWith(list, email, 3)
  await world.calm()
  // Bob takes both ways in, so that he still has the link when a case withdraws the invitation.
  await followLink(bob, token)
  await followLink(bob, ann.page.invitationToken(list, email))
  await world.calm()
  await ann.network.request("/api/team-spaces/enable/", { project_id: list, owner_id: String(ann.page.userId()) })
  await world.calm()
})
afterEach(() => world.close())

/**
 * `undefined` means that the list is no team space for the device, `false` that it is one without
 * the user as a member. The cases rely on this difference.
 */
const isMember = (device: Device): boolean | undefined => JSON.parse(device.page.teamSpaces())[list]

test.each<{ name: string; change(): unknown; member: boolean | undefined }>([
  { name: "stays a member without the right to share", change: () => ann.page.shareWith(list, email, 2), member: true },
  { name: "is no member by the link alone", change: () => ann.page.stopSharingWith(list, email), member: false },
  {
    name: "learns of a removal from a fresh copy",
    change() {
      ann.page.stopSharingWith(list, email)
      // Bob leaves before the world has calmed down, so that he catches up by the fresh copy he
      // asks for.
      bob.goOffline()
      bob.page.askForFreshLists()
    },
    member: false,
  },
  {
    name: "learns of its end from a fresh copy",
    async change() {
      bob.goOffline()
      bob.page.askForFreshLists()
      await ann.network.request("/api/team-spaces/disable/", { project_id: list, owner_id: String(ann.page.userId()) })
    },
    member: undefined,
  },
])("a member $name", async ({ change, member }) => {
  // Without this check, the cases that expect `false` or `undefined` could pass on a setup that
  // never made Bob a member.
  expect(isMember(bob)).toBe(true)
  await change()
  await world.calm()
  bob.goOnline()
  await world.calm()
  expect(isMember(bob)).toBe(member)
})

test("a team space outlasts the rewriting of the stored outline", async () => {
  bob.kill()
  ann.goOffline()
  // Each second's operations are a transaction, and a start that replays over a thousand stores the outline anew.
  for (let count = 0; count < 1_010; count++) {
    ann.page.create("None", 0, "x")
    await world.clock.advance(1_000)
  }
  ann.goOnline()
  await world.calm()
  // Offline, the restarts have only the device's own storage to learn of the team space from.
  ann.goOffline()
  // The first start replays the operations and stores the outline, the second has to find the team
  // space in what was stored.
  for (const _ of ["rewrites", "reads"]) {
    await ann.restart()
    await world.clock.advance(1_000)
  }
  expect(isMember(ann)).toBe(true)
})
