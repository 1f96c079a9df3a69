/*
 * Drives the reporter against a client that records reports and breadcrumbs in arrays. Each test
 * gets a new ServiceReporter, and with it a full allowance of reports. The same reporter is put
 * into the shared `errorReporting.config`, because `witness` and `Frontier.cross` look it up
 * there.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { HTTPError, NetworkError } from "../envoy/errors"
import { Frontier } from "./frontier"
import { errorReporting, witness } from "./report"
import { type ErrorReport, silentClient } from "./report-client"
import { ServiceReporter } from "./service-reporter"

let sent: ErrorReport[]
let breadcrumbs: unknown[]
let reporter: ServiceReporter

beforeEach(() => {
  // Must come before the reporter is made: its limit takes its starting time from Date.now(),
  // which has to be the fake clock by then.
  vi.useFakeTimers()
  for (const method of ["debug", "warn"] as const) vi.spyOn(console, method).mockImplementation(() => {})
  sent = []
  breadcrumbs = []
  // The spread makes an object other than `silentClient`, so the reporter takes it for a real
  // service and passes breadcrumbs on.
  reporter = new ServiceReporter({
    ...silentClient,
    send: report => void sent.push(report),
    addBreadcrumb: breadcrumb => void breadcrumbs.push(breadcrumb),
  })
  errorReporting.config.reporter = reporter
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test("lost connections and texts are context, other errors are reports", () => {
  reporter.log(new NetworkError(new TypeError("offline")))
  reporter.log("text")
  expect(breadcrumbs).toEqual([
    { message: "Connection error: offline", level: "info", category: "network" },
    { message: "text", level: "debug", category: "debug" },
  ])
  expect(sent).toEqual([])
  const error = new Error("bug")
  reporter.log(error)
  reporter.warn("odd")
  expect(sent).toEqual([{ exception: error }, { message: "odd" }])
})

test("lines are written only for who reads them", () => {
  const line = { toString: vi.fn(() => "a whole outline") }
  const silent = new ServiceReporter()
  silent.log(line)
  expect([line.toString, console.debug].map(each => vi.mocked(each).mock.calls.length)).toEqual([0, 0])
  silent.log(new Error("bug"))
  vi.stubGlobal("LOG_DEBUG_MESSAGES", true)
  silent.log(line)
  vi.unstubAllGlobals()
  // One call for the error, which is written whatever the flag says, and one for the line logged
  // while the flag was set.
  expect(console.debug).toHaveBeenCalledTimes(2)
  reporter.log(line)
  expect(breadcrumbs).toMatchObject([{ message: "a whole outline" }])
})

test("five reports at once, then one a minute, at most five saved up", () => {
  const burst = () => {
    sent = []
    for (let count = 0; count < 7; count++) reporter.log(new Error("again"))
    return sent.length
  }
  const afterMinutes = (minutes: number) => {
    vi.advanceTimersByTime(minutes * 60_000)
    return burst()
  }
  // Each burst tries seven. Half a minute earns nothing but isn't lost: the limit's anchor stays
  // put, so the second half completes a minute and earns one. Sixty minutes would earn sixty,
  // capped at five.
  expect([burst(), afterMinutes(0.5), afterMinutes(0.5), afterMinutes(60)]).toEqual([5, 0, 1, 5])
  expect(console.warn).toHaveBeenCalledWith("Error reporting rate limited", expect.any(Error))
})

test("failures of one address and status are grouped", () => {
  for (const status of [500, 500, 404]) reporter.log(new HTTPError("/x", status, `text ${Math.random()}`))
  expect(sent.map(({ fingerprint }) => fingerprint!.join())).toEqual([
    "{{ default }},/x,500",
    "{{ default }},/x,500",
    "{{ default }},/x,404",
  ])
})

test("a witness reports the failure under its name and hands it on", async () => {
  const error = new Error("upload")
  await expect(witness("file uploading", () => Promise.reject(error))).rejects.toBe(error)
  expect(breadcrumbs).toMatchObject([{ message: "Sentinel: witnessing 'file uploading'" }])
  expect(sent).toEqual([{ exception: error }])
})

test("a breached frontier is reported; a check that fails is kept quiet", () => {
  class Positive extends Frontier {
    constructor(readonly value: number) {
      super()
    }
    breached() {
      if (Number.isNaN(this.value)) throw new Error("no number")
      return this.value < 0
    }
    details() {
      return `${this.value}`
    }
  }
  expect([Positive.cross(1), Positive.cross(Number.NaN)]).toEqual([undefined, undefined])
  expect(Positive.cross(-1)?.reported).toBeInstanceOf(Promise)
  // The single entry also proves that the two calls above sent nothing.
  expect(sent).toMatchObject([{ exception: { message: "Frontier Positive has been breached: -1" } }])
})
