import { expect, test } from "vitest"
import { isScriptAddress, judgeLinkAddress } from "./link-address"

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
