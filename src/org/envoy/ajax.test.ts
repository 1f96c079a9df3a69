/*
 * Calls `ajax` with the global `fetch` replaced, then checks what reached it and what the caller
 * got back. The pipeline and transport in between are the real ones. User id, globals and clock
 * are reset after each test; a test that changes the shared pipeline puts it back itself.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { BUILD_DATE } from "../util/build"
import { ajax } from "./ajax"
import { HTTPError, NetworkError } from "./errors"
import { requestPipeline } from "./request-pipeline"
import { setCrosscheckUserId } from "./session"

const fetch = vi.fn<(url: string, options: RequestInit) => Promise<Response>>()
const captchaQuestion = JSON.stringify({ question: "do_androids_dream_of_electric_sheep?" })

beforeEach(() => {
  // Makes a new response per call, since a body can be read only once.
  fetch.mockReset().mockImplementation(async () => new Response("{}"))
  vi.stubGlobal("fetch", fetch)
  vi.stubGlobal("location", { origin: "http://page" })
})
afterEach(() => {
  setCrosscheckUserId(undefined)
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const form = new URLSearchParams({ a: "ä 1" })
const upload = new FormData()

// The id goes only into requests to the service that aren't GET and have a form or no body. An
// upload must arrive as the same object.
test.each([
  { name: "a GET", url: "/x", options: {}, body: undefined },
  { name: "a post without a body", url: "/x", options: { method: "POST" }, body: "crosscheck_user_id=7" },
  { name: "a form", url: "/x", options: { method: "POST", body: form }, body: "a=%C3%A4+1&crosscheck_user_id=7" },
  { name: "an upload", url: "/x", options: { method: "POST", body: upload }, body: upload },
  { name: "another site", url: "http://other/x", options: { method: "POST", body: form }, body: "a=%C3%A4+1" },
])("$name carries the user's id where it belongs", async ({ url, options, body }) => {
  setCrosscheckUserId(7)
  await ajax(url, { ...options, beacon: "login-screen" })
  const [address, sent] = fetch.mock.lastCall!
  expect(address).toBe(url.replace(/^\//, "http://page/"))
  expect(sent.body).toBe(body)
  expect(sent.headers).toMatchObject({
    Accept: "application/json",
    "X-Requested-With": "XMLHttpRequest",
    PL_BUILD_DATE: BUILD_DATE,
    PL_BEACON: "login-screen",
  })
  // The cases share this form, so an id added to it instead of to a copy would leak into the next
  // case.
  expect([...form]).toEqual([["a", "ä 1"]])
})

test.each([
  { reply: new Response('{"error":"x"}', { status: 500 }), status: 500, body: { error: "x" } },
  { reply: new Response("<h1>Bad gateway</h1>", { status: 502 }), status: 502, body: undefined },
])("a refusal $status is an HTTPError", async ({ reply, status, body }) => {
  fetch.mockResolvedValue(reply)
  // Turns the rejection into a value, so that several of its properties can be checked.
  const error = await ajax("/x").catch(error => error)
  expect(error).toBeInstanceOf(HTTPError)
  expect(error).toMatchObject({ name: "HTTPError", status, body, url: "http://page/x" })
  expect(error.message).toMatch(`[ajax] error ${status} on http://page/x: `)
})

test("no connection, an empty reply and a raw reply", async () => {
  fetch.mockRejectedValueOnce(new TypeError("Failed to fetch"))
  const lost = await ajax("/x").catch(error => error)
  expect(lost).toBeInstanceOf(NetworkError)
  expect(lost.message).toBe("Failed to fetch")

  fetch.mockResolvedValueOnce(new Response(""))
  // The empty reply has status 200, so it fails only in parsing. Nothing follows the colon because
  // the text is empty.
  await expect(ajax("/x")).rejects.toThrow(/^\[ajax\] SyntaxError.* parsing JSON response from \/x: $/)

  // A raw 404 doesn't reject, and its body is still unread for the caller.
  fetch.mockResolvedValueOnce(new Response("gone", { status: 404, headers: { plclientid: "c1" } }))
  const heads: unknown[] = []
  const raw = await ajax("/x", { rawResponse: true }, head => heads.push(head.plclientid))
  expect([raw.status, await raw.text(), heads]).toEqual([404, "gone", ["c1"]])
})

test("the time-out covers the wait for the head and not for the body, and the caller can end it sooner", async () => {
  vi.useFakeTimers()
  const answerAfter = (delay: number, response: Response) =>
    fetch.mockImplementationOnce(
      (_, { signal }) =>
        new Promise((resolve, reject) => {
          setTimeout(resolve, delay, response)
          signal!.addEventListener("abort", () => reject(signal!.reason))
        }),
    )
  answerAfter(31_000, new Response("{}"))
  // The expectation is attached before the clock moves, or the rejection would come with nobody
  // handling it.
  const late = expect(ajax("/x")).rejects.toThrow("The request took too long")
  await vi.advanceTimersByTimeAsync(31_000)
  await late

  const slowBody = new ReadableStream({
    start(controller) {
      setTimeout(() => {
        controller.enqueue(new TextEncoder().encode('"done"'))
        controller.close()
      }, 60_000)
    },
  })
  // The head comes at 29 s and stops the 30 s timer, so the body may end at 60 s.
  answerAfter(29_000, new Response(slowBody))
  const slow = ajax("/x", { timeout: 30_000 })
  await vi.advanceTimersByTimeAsync(90_000)
  expect(await slow).toBe("done")

  answerAfter(2_000, new Response("{}"))
  const caller = new AbortController()
  const given = expect(ajax("/x", { signal: caller.signal, timeout: 30_000 })).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(1_000)
  caller.abort()
  // Reaches the answer's time at 2 s: had the abort at 1 s been ignored, the call would now
  // succeed.
  await vi.advanceTimersByTimeAsync(1_000)
  await given
})

test("a CAPTCHA question is answered once, with the caller's fields", async () => {
  const { captcha } = requestPipeline.config
  requestPipeline.config.captcha = { preload: () => {}, token: async () => "token" }
  // The second reply asks again, yet it is returned as it is after two calls.
  fetch.mockImplementation(async () => new Response(captchaQuestion))
  expect(await ajax("/x", { method: "POST", body: form })).toEqual(JSON.parse(captchaQuestion))
  expect(fetch.mock.calls.map(([, { body }]) => body)).toEqual(["a=%C3%A4+1", "a=%C3%A4+1&recaptcha_token=token"])
  requestPipeline.config.captcha = captcha
})

test("middlewares rewrite requests, and one that calls no other ends the chain", async () => {
  const { pipe } = requestPipeline
  const { middlewares } = pipe as unknown as { middlewares: unknown[] }
  requestPipeline.middleware((request, next) => next({ ...request, url: `${request.url}1` }))
  // Gets "/x1" and returns "/x12" without calling `next`, so the third never runs.
  requestPipeline.middleware({ handle: request => ({ ...request, url: `${request.url}2` }) })
  requestPipeline.middleware((request, next) => next({ ...request, url: `${request.url}3` }))
  await ajax("/x")
  expect(fetch.mock.lastCall![0]).toBe("http://page/x12")
  // Empties the very array the pipe holds.
  middlewares.length = 0
})
