/*
 * Checks embedAt against a table of addresses, writing the result as kind and id in one string.
 */
import { expect, test } from "vitest"
import { embedAt } from "./links"

test.each([
  ["https://youtu.be/a_B-1?t=4", "video a_B-1"],
  ["youtube.com/watch?v=abc", "video abc"],
  ["https://m.youtube.com/watch.php?list=1&v=abc&rev=2", "video abc"],
  ["http://www.youtube.com/embed/abc/../evil", "video abc"],
  ["https://www.youtube.com/v/abc", "video abc"],
  ["https://www.youtube.com/feed/abc", undefined],
  ["https://twitter.com/ann_1/status/123?s=20", "post 123"],
  ["http://twitter.com/#!/ann/statuses/123", "post 123"],
  ["https://x.com/ann/status/123", "post 123"],
  ["twitter.com/ann/status/123", undefined],
  ["https://box.com/ann/status/123", undefined],
])("%s is %s", (address, expected) => {
  const embed = embedAt(address)
  expect(embed && `${embed.kind} ${embed.id}`).toBe(expected)
})
