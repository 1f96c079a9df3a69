/*
 * Pairs addresses with the verdict on a click, and checks script detection on the same list.
 */
import { expect, test } from "vitest"
import { isScriptAddress, judgeLinkAddress } from "./link-address"

test.each([
  ["https://example.org/", "open"],
  ["MAILTO:a@b.c", "open"],
  ["/page", "open"],
  ["tel:+123", "open"],
  ["plorin://plorin.test/#/a", "open"],
  ["file:///etc/passwd", "refuse"],
  ["smb://server/share/a.exe", "refuse"],
  ["\\\\server\\share", "refuse"],
  ["C:\\Windows\\notepad.exe", "refuse"],
  ["view-source:file:///etc/passwd", "refuse"],
  ["blob:https://example.org/1", "refuse"],
  ["ms-settings:display", "ask"],
  ["java\tscript:alert(1)", "refuse"],
  [" \u0001JavaScript:alert(1)", "refuse"],
  ["data:text/html,x", "refuse"],
])("%j: %s", (address, verdict) => {
  expect(judgeLinkAddress(address)).toBe(verdict)
  // Works because "script" occurs in this table only within script schemes; a web address
  // containing that word would fail here.
  expect(isScriptAddress(address)).toBe(/script/i.test(address))
})
