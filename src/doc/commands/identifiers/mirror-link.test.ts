/*
 * Checks which mirror link is found in a text, and whether it is all that the text holds.
 */
import { expect, test } from "vitest"
import { MirrorUrlParser } from "./mirror-link"

const id = "0123abcd-0123-4567-89ab-0123456789ab"
const other = "fedc0123-0123-4567-89ab-ba9876543210"

// In the fifth row both links would match, but the plain form is tried first and wins, though it
// stands later.
test.each([
  [`/mirror/${id}`, `/mirror/${id}`, true],
  [`  /mirror/${id} `, `/mirror/${id}`, true],
  [`https://example.org/mirror/${id} and more`, `/mirror/${id}`, false],
  [`/mirror/virtual_${id}_${other}_abcd more`, `/mirror/virtual_${id}_${other}_abcd`, false],
  [`/mirror/virtual_${id}_${other} /mirror/${other}`, `/mirror/${other}`, false],
  ["/mirror/nothing", undefined, false],
])("the mirror link in %j", (text, url, alone) => {
  const parser = new MirrorUrlParser({ getPlainText: () => text })
  expect(parser.getUrlToMirror()).toBe(url)
  expect(parser.isUrlToMirror()).toBe(alone)
})
