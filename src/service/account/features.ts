/**
 * Holds the catalogue of switches that a user can turn on or off, and works out which are on. Each
 * entry is built by this function, and the list of entries is the single source for the rest: the
 * type of the codenames, the copy for showing and both lookups derive from it. A user's choices
 * are laid over the starting values. `Name` is generic so that each codename keeps its literal
 * type instead of widening to `string`.
 */
const feature = <Name extends string>(codename: Name, name: string, description: string, isOnAtFirst = true) => ({
  codename,
  name,
  description,
  label: "",
  isOnAtFirst,
})

const OFF = false

/** In the order in which the settings show them. */
const switches = [
  feature("dates", "Dates", "Write dates that Plorin understands, such as “tomorrow”."),
  feature("dynamic_dates", "Date formats", "Show dates in the format that you choose."),
  feature("date_helper_popup", "Date helper", "Click a date to search for it or remove it."),
  feature("daily_notes", "Daily notes", "An item for every day."),
  feature("calendar", "Calendar", "Your days in a calendar."),
  feature("templates", "Templates", "Turn items into templates and use them again."),
  feature("bdl", "Backlinks", "See which items mention an item."),
  feature("dashboards", "Dashboards", "Show items side by side."),
  feature("paragraphs_and_headers", "Paragraphs and headings", "More ways to show an item."),
  feature("check", "To-do items", "Items with a checkbox."),
  feature("slash-command", "Slash menu", "Type “/” to choose a command."),
  feature("operators_autocomplete", "Search suggestions", "Suggest search operators while you type."),
  feature("mirror_breadcrumbs", "Places of mirrors", "Show below a mirror where its original lives."),
  feature("rich_tags", "Rich tags", "Tags may hold any characters, emoji too. Takes effect at the next start."),
  feature("ultra_labs", "Experiments", "Try what is still being worked on."),
  feature(
    "keep_checkmarks_for_complex_item",
    "Keep bullets",
    "Show the bullets of to-dos, and of collapsed headings and paragraphs.",
  ),
  feature("update_notifications", "Updates", "See what others changed in shared lists."),
  feature("team_spaces", "Team spaces", "Shared lists for a team."),
  feature("embedding_shared_nodes", "Shared lists in your outline", "Add lists that others share with you."),
  feature("embedding_third_party", "Embedded pages", "Show videos and posts inside items.", OFF),
  feature("mentions_updates_only", "Only mentions", "Notify only when somebody mentions you.", OFF),
  feature("keep_keyboard_on_scroll", "Keep the keyboard", "Keep the keyboard open while scrolling.", OFF),
  feature("full_width_page", "Full-width page", "Let the outline use the whole width of the window.", OFF),
  feature(
    "always_visible_controls",
    "Always show arrows",
    "Show the arrows that expand and collapse items without pointing at them.",
    OFF,
  ),
  feature("updates_chunk_and_collapse", "Group many updates", "Keep items with many unread changes closed."),
  feature("help_button", "Help button", "Show a button in the corner that opens the help.", OFF),
  feature("push-people", "Notify people", "Send an email to the people whom an item mentions.", OFF),
]

/**
 * A union of the literal codenames, so it follows the list by itself.
 */
export type OfferedFeature = (typeof switches)[number]["codename"]

/**
 * Keeps the list's order but drops `isOnAtFirst`, so the starting value can't be read from this
 * copy.
 */
export const offeredFeatures = switches.map(({ isOnAtFirst: _, ...shown }) => shown)

/**
 * Compares exactly: `slash-command` is offered, `slash_command` isn't.
 */
export const isOffered = (codename: string) => switches.some(feature => feature.codename === codename)

/** The switches that are on: what the user chose, else what is on at first. */
export function featuresOn(chosen: Record<string, boolean>): Record<string, true> {
  const on: Record<string, true> = {}
  // `??` falls back only where no choice exists, so a stored `false` beats a switch that starts
  // on. `{ dates: false, help_button: true }` leaves `dates` out, adds `help_button` and keeps
  // `calendar` on. Codenames in `chosen` that the list lacks are ignored.
  for (const { codename, isOnAtFirst } of switches) if (chosen[codename] ?? isOnAtFirst) on[codename] = true
  return on
}
