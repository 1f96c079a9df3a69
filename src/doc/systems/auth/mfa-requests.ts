import { postLoginForm } from "./post-login-form"

interface Accepted {
  /** A new list, when the code was the last one. */
  recovery_codes?: string[]
}

/** The service doesn't take the code. The message is its own, written for the user. */
export class CodeRefusedError extends Error {}

export function submitAuthenticatorCode(code: string): Promise<Accepted> {
  return submit("/api/auth/mfa/", { mfa_code: code })
}

export function submitRecoveryCode(code: string): Promise<Accepted> {
  return submit("/api/auth/mfa/recovery-code/", { recovery_code: code })
}

async function submit(path: string, fields: Record<string, string>): Promise<Accepted> {
  const reply = await postLoginForm<Accepted & { errors?: string[] }>(path, fields)
  if (reply.errors) throw new CodeRefusedError(reply.errors[0])
  return reply
}
