/*
 * Puts together the ordered list of what the page is started from: the caller's own entries, the
 * features, the user's plug-ins, and the few that must follow those. Listing a feature doesn't
 * load it, since an entry holds only a function that imports its module. use() calls these
 * functions without waiting between them, so the result holds promises in the order of the lists,
 * whichever arrives first. Touch entries are left unloaded off the mobile layout, but keep their
 * place. A plug-in's failure is held back until it is asked to provide, while a feature's rejects
 * its promise.
 */
import type { Loadable, ProviderEntry } from "../../metal/app"
import { platformFlags } from "../../org/platform/flags"

/**
 * The place of an entry in its list counts, so a new one has to stand after whatever it replaces,
 * as the desktop platform stands after the web platform.
 */
interface StartEntry {
  /**
   * A label, not a path: "editor/extras" loads the links module. Here it is read only for an entry
   * that is skipped, to fill its place.
   */
  name: string
  /**
   * A function rather than a promise, since a bare import() in the list would load the module at
   * once, even a touch entry on other screens. Each path is written out as a literal, which lets a
   * bundler find the module and give it a file of its own.
   */
  load: () => Promise<{ default: ProviderEntry }>
  /** Loaded on touch screens only. The build keeps it in a file apart, which it knows by the name "mobile". */
  forTouch?: boolean
}

/**
 * Every feature of the page, in its one order: steps of hooks and decorators of slots run as their features stand here,
 * and of two services with one key the later wins.
 */
export const features: StartEntry[] = [
  { name: "metal/wires/ui-helpers", load: () => import("../../metal/wires/ui-helpers") },
  { name: "org/user", load: () => import("../../org/user/current-user") },
  { name: "org/envoy", load: () => import("../../org/envoy/provider") },
  { name: "org/kit/datepicker", load: () => import("../../org/kit/datepicker/provider") },
  { name: "org/poppy", load: () => import("../../org/poppy/provider") },
  { name: "org/bookkeeper", load: () => import("../../org/bookkeeper/bookkeeper") },
  { name: "org/analytics/amp", load: () => import("../../org/analytics/amp") },
  { name: "org/analytics/bus", load: () => import("../../org/analytics/bus") },
  { name: "doc/search/index", load: () => import("../search/index/provider") },
  { name: "org/messages", load: () => import("../../org/messages/provider") },
  { name: "doc/commands/item-scripting", load: () => import("../commands/item-scripting") },
  { name: "doc/shell", load: () => import("../shell/provider") },
  { name: "doc/systems/auth", load: () => import("../systems/auth/provider") },
  { name: "doc/search", load: () => import("../search/provider") },
  { name: "doc/shell/home-section", load: () => import("../shell/left-bar/home-section") },
  { name: "doc/starred", load: () => import("../starred/provider") },
  { name: "doc/shell/switcher", load: () => import("../shell/switcher") },
  { name: "doc/dates", load: () => import("../dates/provider") },
  { name: "doc/commands/location", load: () => import("../commands/location/provider") },
  { name: "doc/tagging", load: () => import("../tagging/provider") },
  { name: "editor/autocomplete", load: () => import("../../editor/extras/autocomplete") },
  { name: "editor/dates", load: () => import("../../editor/extras/dates") },
  { name: "doc/commands/export", load: () => import("../commands/export") },
  { name: "doc/plugins/scripting", load: () => import("../plugins/scripting") },
  { name: "org/dialogs", load: () => import("../../org/dialogs/provider") },
  { name: "org/tooltips", load: () => import("../../org/tooltips/provider") },
  { name: "doc/shell/more-menu", load: () => import("../shell/header/more-menu-entries") },
  { name: "doc/systems/help", load: () => import("../systems/help") },
  { name: "doc/systems/settings", load: () => import("../systems/settings/provider") },
  { name: "doc/systems/clipper", load: () => import("../systems/clipper") },
  { name: "doc/systems/experiments", load: () => import("../systems/experiments") },
  { name: "doc/sync/user-storage-sync", load: () => import("../sync/user-storage-sync") },
  { name: "editor/caret", load: () => import("../../editor/core/caret-services") },
  { name: "editor/suggest", load: () => import("../../editor/extras/suggest") },
  { name: "editor/monolith", load: () => import("../../editor/monolith") },
  { name: "doc/settings", load: () => import("../settings/provider") },
  { name: "doc/undo", load: () => import("../undo/provider") },
  { name: "doc/features", load: () => import("../features/feature") },
  { name: "doc/classes/layouts", load: () => import("../classes/layout-registry") },
  { name: "doc/classes/types", load: () => import("../classes/types/provider") },
  { name: "doc/dates/formats", load: () => import("../dates/format-settings") },
  { name: "doc/commands/selection", load: () => import("../commands/selection/provider") },
  { name: "doc/ui/drag", load: () => import("../ui/drag/provider") },
  { name: "doc/collaboration/items", load: () => import("../collaboration/collaborative-items") },
  { name: "doc/plugins/templates", load: () => import("../plugins/templates") },
  { name: "doc/mobile", load: () => import("../mobile"), forTouch: true },
  { name: "doc/shell/left-bar", load: () => import("../shell/left-bar/provider") },
  { name: "editor/formatting", load: () => import("../../editor/extras/formatting/format-shortcuts") },
  { name: "editor/extras", load: () => import("../../editor/extras/links") },
  { name: "doc/search/picker", load: () => import("../search/picker/inline-search") },
  { name: "editor/colors", load: () => import("../../editor/extras/colours") },
  { name: "doc/plugins/team-spaces", load: () => import("../plugins/team-spaces") },
  { name: "doc/plugins/calendar", load: () => import("../plugins/calendar") },
  { name: "doc/plugins/move-to", load: () => import("../plugins/move-to") },
  { name: "plugins/search-results-navigator", load: () => import("../plugins/search-results-navigator") },
  { name: "doc/plugins/files", load: () => import("../plugins/files") },
  { name: "doc/plugins/share", load: () => import("../plugins/share") },
  { name: "doc/plugins/trash", load: () => import("../plugins/trash") },
  { name: "doc/plugins/embedding", load: () => import("../plugins/embedding") },
  { name: "doc/plugins/todo", load: () => import("../plugins/todo") },
  { name: "doc/plugins/bullet", load: () => import("../plugins/bullet") },
  { name: "doc/plugins/board", load: () => import("../plugins/board") },
  { name: "doc/plugins/dashboard", load: () => import("../plugins/dashboard") },
  { name: "doc/plugins/complete", load: () => import("../plugins/complete") },
  { name: "doc/plugins/mirror", load: () => import("../plugins/mirror") },
  { name: "doc/plugins/note", load: () => import("../plugins/note") },
  { name: "doc/plugins/link", load: () => import("../plugins/link") },
  { name: "doc/plugins/delete", load: () => import("../plugins/delete") },
  { name: "doc/plugins/daily-notes", load: () => import("../plugins/daily-notes") },
  { name: "doc/plugins/push-people", load: () => import("../plugins/push-people") },
  { name: "doc/plugins/share-button", load: () => import("../plugins/share-button") },
  { name: "doc/plugins/updates", load: () => import("../plugins/updates") },
  { name: "doc/plugins/updates/mobile", load: () => import("../plugins/updates/mobile"), forTouch: true },
  { name: "doc/plugins/mentions", load: () => import("../plugins/mentions") },
  { name: "doc/plugins/paragraphs", load: () => import("../plugins/paragraphs") },
  { name: "doc/plugins/comments", load: () => import("../plugins/comments") },
  { name: "doc/plugins/weekly-report", load: () => import("../plugins/weekly-report") },
  { name: "doc/plugins/custom-css", load: () => import("../plugins/custom-css") },
  { name: "doc/plugins/intro", load: () => import("../plugins/intro") },
  { name: "doc/plugins/tpl-browser", load: () => import("../plugins/tpl-browser") },
  { name: "doc/plugins/inline-template-browser-exp", load: () => import("../plugins/inline-template-browser-exp") },
  { name: "doc/plugins/slash", load: () => import("../plugins/slash") },
  { name: "doc/plugins/slash-hint", load: () => import("../plugins/slash-hint") },
  { name: "doc/plugins/dupe", load: () => import("../plugins/dupe") },
  { name: "doc/plugins/mirror-breadcrumbs", load: () => import("../plugins/mirror-breadcrumbs") },
  { name: "doc/plugins/keyboard-shortcuts", load: () => import("../plugins/keyboard-shortcuts") },
  { name: "doc/plugins/rating", load: () => import("../plugins/rating") },
  { name: "doc/search/operators", load: () => import("../search/operators") },
  { name: "doc/classes/sentinels", load: () => import("../classes/types/sentinels-provider") },
  { name: "doc/plugins/fb-pixel", load: () => import("../plugins/fb-pixel") },
  { name: "doc/guides", load: () => import("../systems/guides") },
  { name: "org/errors/feature-tags", load: () => import("../../org/errors/feature-tags") },
  { name: "org/event-bus", load: () => import("../../org/bookkeeper/event-bus-client") },
  { name: "org/bookkeeper/ping-pong", load: () => import("../../org/bookkeeper/ping-pong") },
  { name: "org/host/web-platform", load: () => import("../../org/host/web-platform") },
  // After the web platform, whose ports it replaces.
  { name: "org/host/desktop-platform", load: () => import("../../org/host/desktop-platform") },
]

/** These start after the user's own plug-ins. */
const last: StartEntry[] = [
  { name: "doc/sync/signals", load: () => import("../sync/signals-provider") },
  { name: "doc/start/boot", load: () => import("./boot-provider") },
]

/**
 * Returns at once, without waiting for a module. Where two services share a key, a feature
 * replaces what the caller's list brings, a plug-in can replace a feature's, and the last entries
 * win over both. The given array stays as it was.
 */
export function use(list: Loadable[]): Loadable[] {
  // No import is caught here: a feature that can't be loaded stays in the list as a rejected
  // promise, for whoever awaits it.
  return [...list, ...features.map(load), ...userPlugins(), ...last.map(load)]
}

/**
 * With the mobile layout off, "doc/mobile" comes out as an object holding only its name: its
 * import isn't called, yet the list keeps its length and order. An entry without forTouch is
 * loaded either way. The flag is read at this moment, so it has to be set before use() is called.
 */
function load({ name, load, forTouch }: StartEntry): Loadable {
  return !forTouch || platformFlags.mobileLayout ? load() : { name }
}

/** What the user added to the page. One that can't be loaded is left out like one that can't be constructed. */
function userPlugins(): Loadable[] {
  // Read anew whenever use() runs, so the user's scripts must have filled this global by then. The
  // cast checks nothing, it only gives the value a type.
  const { _PLORIN_PLUGINS_FOR_HACKERS: plugins } = globalThis as { _PLORIN_PLUGINS_FOR_HACKERS?: Loadable[] }
  // Without plug-ins the global is undefined, and anything else that isn't an array counts as none
  // too.
  if (!Array.isArray(plugins)) return []
  // Each plug-in gets a promise of its own in its old place, so one that fails doesn't take the
  // others with it.
  return plugins.map(async plugin => {
    try {
      // An entry may be a promise or a finished plug-in, as await takes both. It has to stand
      // inside the try: returned without await, a rejected promise would get past the catch.
      return await plugin
    } catch (error) {
      // This object loads without trouble and throws the first error only when provide() is
      // called. A failed download thus shows up at the same point as a plug-in whose construction
      // fails, instead of rejecting while the list is being loaded.
      return {
        provide() {
          throw error
        },
      }
    }
  })
}
