/*
 * Drives the log-in form and the second-factor dialog in a real browser while the transport is
 * replaced by a list of held requests. A test types as a user would, picks a request by the order
 * in which it was sent, and answers it when it chooses. That makes races repeatable: answers can
 * arrive in the wrong order, or after more has been typed. The spies, cookie, global and stored
 * codes are undone when a test finishes, because they outlive the rendered component.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { page, userEvent } from "vitest/browser"
import { requestPipeline } from "../../../org/envoy"
import { errorReporting } from "../../../org/errors/report"
import { render } from "../../../testing/render"
import { LoginForm } from "./login-form"
import { demandSecondFactor } from "./mfa-demand"
import { MfaDialog } from "./mfa-dialog"
import { clearNewRecoveryCodes, newRecoveryCodes } from "./new-recovery-codes"

/** Holds every request until the test answers it. */
function holdRequests() {
  // In the order of sending, so an index names a request whatever the order of the answers.
  const requests: { fields: Record<string, string>; answer(reply: object): void }[] = []
  vi.spyOn(requestPipeline.config.transport, "send").mockImplementation(
    (_, { body }) =>
      new Promise(resolve => {
        requests.push({
          fields: Object.fromEntries(body as URLSearchParams),
          // Replies have status 200. A refusal is told by `errors` in the body, not by a failed
          // request.
          answer: reply => resolve(Response.json(reply)),
        })
      }),
  )
  onTestFinished(() => void vi.restoreAllMocks())
  // `request` waits until the form has sent that many, since a key press may lead to a request
  // only later.
  return { requests, request: (index: number) => vi.waitUntil(() => requests[index]) }
}

/**
 * Without `exact`, a placeholder also matches as part of a longer one and in any case: "code"
 * would find "recovery code".
 */
async function enter(placeholder: string, text: string) {
  await page.getByPlaceholder(placeholder, { exact: true }).fill(text)
  await userEvent.keyboard("{Enter}")
}

test("a late answer changes nothing for another address, and is kept for its own", async () => {
  const { requests, request } = holdRequests()
  render(<LoginForm onSuccess={() => {}} />)
  await enter("Email", "ann@example.org")
  await enter("Email", "bob@example.org")
  ;(await request(1)).answer({ errors: { email: ["No Bob here."] } })
  ;(await request(0)).answer({ authType: "code" })
  // Request 1 was Bob's and is answered first. Ann's answer, which asks for a code, comes while
  // Bob's address stands in the field.
  await expect.element(page.getByText("No Bob here.")).toBeVisible()
  await userEvent.keyboard("{End}")
  expect(document.querySelector("[name=code]")).toBeNull()

  await enter("Email", "ann@example.org")
  await expect.element(page.getByPlaceholder("Code")).toHaveFocus()
  // Ann's kept answer serves her second visit, so there is no third request.
  expect(requests).toHaveLength(2)
})

test("what is typed on while an address is looked up begins the password, and the address can be corrected", async () => {
  const { requests, request } = holdRequests()
  render(<LoginForm onSuccess={() => {}} />)
  await enter("Email", "ann@example.or")
  await userEvent.keyboard("secret{Enter}")
  // The first input is the address field: "secret" must not have been added to it.
  expect(document.querySelector("input")!.value).toBe("ann@example.or")
  ;(await request(0)).answer({ errors: { email: ["No Ann here."] } })
  await expect.element(page.getByText("No Ann here.")).toBeVisible()
  await userEvent.keyboard("g{Tab}corr")
  ;(await request(1)).answer({ authType: "password" })
  await expect.element(page.getByPlaceholder("Password")).toHaveFocus()
  await userEvent.keyboard("ect")
  await expect.element(page.getByPlaceholder("Password")).toHaveValue("correct")
  expect(requests.map(({ fields }) => fields.email)).toEqual(["ann@example.or", "ann@example.org"])
})

test("a press during a look-up shows the spinner and asks nothing more; an odd answer is a failure", async () => {
  const { requests, request } = holdRequests()
  const { container } = render(<LoginForm email="ann@example.org" onSuccess={() => {}} />)
  const lookUp = await request(0)
  const button = container.querySelector("button")!
  // A look-up that the user hasn't asked for leaves the button usable; the press is what shows the
  // wait.
  expect(button.disabled).toBe(false)
  await userEvent.click(button)
  await expect.element(button).toBeDisabled()
  // Plain objects inherit a `toString`, so a bare property look-up by this name would find
  // something.
  lookUp.answer({ authType: "toString" })
  await expect.element(page.getByText("There was a problem logging in, please try again later.")).toBeVisible()
  expect([button.disabled, requests.length]).toEqual([false, 1])
})

test("a log-in takes another password after a wrong one, names the next page, and gets past a report that never leaves", async () => {
  const { request } = holdRequests()
  // The cookie holds JSON, quotes included. The request is expected to carry the bare path.
  await cookieStore.set("next_redirect", '"/s/list"')
  onTestFinished(() => cookieStore.delete("next_redirect"))
  const { reporter } = errorReporting.config
  const warn = vi.spyOn(reporter, "warn").mockImplementation(() => {})
  // This promise never settles, so a log-in that waited for it without limit would never reach
  // `onSuccess`.
  vi.spyOn(reporter, "flush").mockReturnValue(new Promise(() => {}))
  const onSuccess = vi.fn()
  vi.stubGlobal("SUPPORT_EMAIL", "help@plorin.app")
  onTestFinished(() => void vi.unstubAllGlobals())
  render(<LoginForm email="ann@plorin.app" onSuccess={onSuccess} />)
  ;(await request(0)).answer({ authType: "password" })
  await enter("Password", "secert")
  ;(await request(1)).answer({ errors: { password: ["That isn't it."] } })
  await expect.element(page.getByText("That isn't it.")).toBeVisible()
  // In the place of the refused one.
  await userEvent.keyboard("secret{Enter}")
  // Request 0 was the look-up and request 1 the wrong password.
  const { fields, answer } = await request(2)
  expect(fields).toEqual({
    email: "ann@plorin.app",
    code: "",
    password: "secret",
    next: "/s/list",
    castle_client_id: "APP_ID_NOT_SET",
  })
  answer({ sid: "label" })
  await expect.poll(() => onSuccess.mock.calls).toEqual([["label"]])
  expect(warn.mock.calls.join()).toContain("Frontier InternalEmailFrontier has been breached")
})

test("the later of two demands is completed, and new recovery codes are kept", async () => {
  const { request } = holdRequests()
  // The codes live in the module, not in the dialog, and would reach other tests.
  onTestFinished(clearNewRecoveryCodes)
  const onSuccess = vi.fn()
  render(<MfaDialog />)
  // Both demands arrive before the dialog is used. The second replaces the first, so "earlier"
  // must never be reported.
  for (const sid of ["earlier", "later"]) demandSecondFactor({ onSuccess, sid })
  await page.getByText("Use a recovery code").click()
  await enter("recovery code", "last-one")
  ;(await request(0)).answer({ recovery_codes: ["new-one"] })
  await expect.poll(() => onSuccess.mock.calls).toEqual([["later"]])
  expect([...newRecoveryCodes]).toEqual(["new-one"])
})
