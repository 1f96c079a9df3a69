import { setSessionToken } from "../../../org/envoy"
import { platformFlags } from "../../../org/platform/flags"
import { phoneShell } from "../../../org/ports/touch"
import { localStore } from "../../../org/storage/local-store"

/** The phone apps send the session's id with every request, also after their next start. All others have a cookie. */
export async function keepSessionId(sid: string | undefined): Promise<void> {
  if (!sid || !(platformFlags.nativeIOS || platformFlags.nativeAndroid)) return
  setSessionToken(sid)
  localStore.write("user_sid", sid)
  await phoneShell.storeSession(sid)
}
