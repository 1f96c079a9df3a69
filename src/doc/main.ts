import { App } from "../metal/app"
import { ioc } from "../metal/registries"
import { provideIdleCallbacks } from "../org/platform/idle-callbacks"
import { pageGlobals, setPageGlobal } from "../org/platform/page-globals"
import { tolerateTranslators } from "../org/platform/translated-pages"
import { takeStorageLock } from "../org/storage/window-lock"
import { cnf } from "./start/config-defaults"
import { handleInitException } from "./start/handle-init-exception"
import { use } from "./start/provider-list"

// Not at the top level: the features are loaded from the same file, which would wait for itself.
void start()

async function start() {
  try {
    provideIdleCallbacks()
    tolerateTranslators()
    // Firefox refuses it where it blocks all cookies, and then it stores nothing either.
    if (pageGlobals.FULL_OFFLINE_ENABLED) pageGlobals.FULL_OFFLINE_ENABLED = await takeStorageLock().catch(() => false)
    await App.start({ use, cnf })
    setPageGlobal("ioc", ioc)
  } catch (error) {
    await handleInitException(error)
  }
}
