import { expect, test } from "vitest"
import { isPrivateHost, isScriptAddress, judgeLinkAddress } from "./link-address"

test.each([
  ["https://example.org/", "open"],
  ["MAILTO:a@b.c", "open"],
  ["/page", "open"],
  ["file:///etc/passwd", "ask"],
  ["ms-settings:display", "ask"],
  ["java\tscript:alert(1)", "refuse"],
  [" \u0001JavaScript:alert(1)", "refuse"],
  ["data:text/html,x", "refuse"],
])("%j: %s", (address, verdict) => {
  expect(judgeLinkAddress(address)).toBe(verdict)
  expect(isScriptAddress(address)).toBe(/script/i.test(address))
})

test("knows private networks from public hosts that begin alike", () => {
  expect(["localhost:3000", "192.168.1.2", "10.0.0.1:80", "172.16.0.1"].every(isPrivateHost)).toBe(true)
  expect(["10ten.org", "192.0.2.1", "192-168.org", "172.32.0.1"].some(isPrivateHost)).toBe(false)
})
