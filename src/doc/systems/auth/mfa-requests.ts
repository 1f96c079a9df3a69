import { HTTPError } from "../../../org/envoy"
import { postLoginForm, TRY_LATER } from "./post-login-form"
import { accepted } from "./use-secret-field"

interface Accepted {
  /** A new list, when the code was the last one. */
  recovery_codes?: string[]
}

export function submitAuthenticatorCode(code: string): Promise<Accepted> {
  return submit("/api/auth/mfa/", { mfa_code: code })
}

export function submitRecoveryCode(code: string): Promise<Accepted> {
  return submit("/api/auth/mfa/recovery-code/", { recovery_code: code })
}

async function submit(path: string, fields: Record<string, string>): Promise<Accepted> {
  return accepted(await postLoginForm<Accepted & { errors?: string[] }>(path, fields))
}

/** The first step counts for some minutes only. No code helps after that. */
export function explainFailure(failure: unknown): string {
  const isTooLate = failure instanceof HTTPError && failure.status === 401
  return isTooLate ? "This took too long. Please start logging in again." : TRY_LATER
}
