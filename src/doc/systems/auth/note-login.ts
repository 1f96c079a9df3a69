import { setSessionToken } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { platformFlags } from "../../../org/platform/flags"
import { phoneShell } from "../../../org/ports/touch"
import { localStore } from "../../../org/storage/local-store"
import { invalidateInitializationData } from "../../sync/offline-snapshot"

/** Call this after each log-in. */
export async function noteLogin(sid: string | undefined): Promise<void> {
  // The stored outline may be that of somebody who never logged out, or who has logged in meanwhile, in another tab.
  await invalidateInitializationData().catch(reportLog)
  // The phone apps send the session's id with every request, also after their next start. All others have a cookie.
  if (!sid || !(platformFlags.nativeIOS || platformFlags.nativeAndroid)) return
  setSessionToken(sid)
  localStore.write("user_sid", sid)
  await phoneShell.storeSession(sid)
}
