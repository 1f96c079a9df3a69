import type { Provider } from "../../../metal/app"
import { ajax } from "../../../org/envoy"
import type { Guide } from "../../model/guide"
import { readGuide } from "./read-guide"

/** Finds a guide by its name: among those that come with the page, else at the service. */
export class GuideLoader {
  static bundled = new Map<string, () => Promise<{ default: Guide }>>()

  async load(name: string): Promise<Guide> {
    const loadModule = GuideLoader.bundled.get(name)
    if (loadModule) return (await loadModule()).default
    // Anybody can put a name into a link, and "../" would reach every address of the service.
    if (!/^[\w-]+(\/[\w-]+)*\/?$/.test(name)) throw new Error(`No guide can have the name '${name}'`)
    const reply = await ajax<{ data?: unknown }>(`/api/${name}${name.endsWith("/") ? "" : "/"}`)
    return readGuide(reply.data)
  }
}

/** Each is a file of its own, fetched when the guide starts. */
export const builtInGuides: Provider = {
  name: "doc/guides/built-in",

  register() {
    GuideLoader.bundled = new Map(
      Object.entries({
        guide6: () => import("./content/guide6"),
        guide11: () => import("./content/guide11"),
        mobile: () => import("./content/mobile"),
        welcome: () => import("./content/welcome"),
        embed: () => import("./content/embed"),
        onboardingExperiment: () => import("./content/onboarding-experiment"),
        shared: () => import("./content/shared"),
        mirrors: () => import("./content/mirrors"),
        welcome2: () => import("./content/welcome2"),
        dailyNotes: () => import("./content/daily-notes"),
        experiment_t816: () => import("./content/experiment-t816"),
        online_notepad: () => import("./content/online-notepad"),
        tooltips_1: () => import("./content/tooltips-1"),
        specs_empty: () => import("./content/specs-empty"),
        t1955: () => import("./content/t1955"),
        videoExperiment: () => import("./content/video-experiment"),
        presentationExperiment: () => import("./content/presentation-experiment"),
        dashboard3: () => import("./content/dashboard3"),
        chaos: () => import("./content/chaos"),
        tarn2: () => import("./content/tarn2"),
      }),
    )
  },
}
