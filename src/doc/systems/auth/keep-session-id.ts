import { ioc } from "../../../metal/registries"
import { setSessionToken } from "../../../org/envoy"
import { platformFlags } from "../../../org/platform/flags"
import { localStore } from "../../../org/storage/local-store"

declare module "../../../metal/keys" {
  interface Services {
    /** Where a phone app keeps the session for its parts outside the page. */
    sidStorage: { store(sid: string): Promise<void> }
  }
}

/** The phone apps send the session's id with every request, also after their next start. All others have a cookie. */
export async function keepSessionId(sid: string | undefined): Promise<void> {
  if (!sid || !(platformFlags.nativeIOS || platformFlags.nativeAndroid)) return
  setSessionToken(sid)
  localStore.write("user_sid", sid)
  await ioc.maybe("sidStorage")?.store(sid)
}
