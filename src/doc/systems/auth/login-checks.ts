import { Frontier } from "../../../org/errors/frontier"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"

/** In milliseconds. A reporter that can't be reached keeps nobody out. */
const LONGEST_WAIT = 2_000

/** Reports a log-in that we should know about. The page may reload next, so the report gets a moment to leave. */
export async function checkLogin(email: string, sid: string | undefined): Promise<void> {
  const reports = [InternalEmailFrontier.cross(email), MissingSessionIdFrontier.cross(email, sid)]
  await Promise.race([
    Promise.allSettled(reports.map(report => report?.reported)),
    new Promise(resolve => setTimeout(resolve, LONGEST_WAIT)),
  ])
}

class InternalEmailFrontier extends Frontier {
  constructor(readonly email: string) {
    super()
  }

  breached() {
    const [, ownDomain] = pageGlobals.SUPPORT_EMAIL.split("@")
    return !!ownDomain && this.email.includes(`@${ownDomain}`)
  }

  details() {
    return "Do androids dream of electric sheep?"
  }
}

class MissingSessionIdFrontier extends Frontier {
  constructor(
    readonly email: string,
    readonly sid: string | undefined,
  ) {
    super()
  }

  breached() {
    return (platformFlags.nativeIOS || platformFlags.nativeAndroid) && !this.sid
  }

  details() {
    const system = platformFlags.nativeIOS ? "ios" : "android"
    return `User ${this.email} successfully logged in from ${system}, but sid is missing`
  }
}
