/*
 * Sends forms through `receiveBody` in a small Hono app, which answers with the decoded fields or,
 * under status 400, with the error's message.
 */
import { Hono } from "hono"
import { expect, test } from "vitest"
import { receiveBody } from "./read-body"

const app = new Hono()
app.post("/", async c => {
  try {
    const { form } = await (await receiveBody(c, 32 * 2 ** 20))()
    return c.json(form)
  } catch (error) {
    return c.text((error as Error).message, 400)
  }
})

const post = (body: string) =>
  app.request("/", { method: "POST", body, headers: { "content-type": "application/x-www-form-urlencoded" } })

test.each(["a=1&b=2&a=3", "a+b=c+d%2B&=e&f&&g==h", "%zz=%4&%41%6a=%E6%BC%A2漢%F0%9F%98%80&%FF=%00", ""])(
  "reads a form as browsers write it: %s",
  async body => {
    // Both sides keep the last of repeated names, so "a=1&b=2&a=3" gives "3" for `a`.
    expect(await (await post(body)).json()).toEqual(Object.fromEntries(new URLSearchParams(body)))
  },
)

test("megabytes of blanks take a moment", async () => {
  const blanks = 24 * 2 ** 20
  expect((await (await post(`a=${"+".repeat(blanks)}`)).json()).a).toHaveLength(blanks)
}, 10_000)

// The separators are counted before any field is decoded, and the count stops just past the limit
// of 1000.
test("a form of countless fields is refused", async () => {
  expect(await (await post("a&".repeat(1_000_000))).text()).toBe("bad_request")
})
