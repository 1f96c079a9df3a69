export interface Feature {
  codename: string
  name: string
  description: string
  label: string
}

interface Switch extends Feature {
  /** Whether the feature exists. Until then nobody is offered its switch, and it is off. */
  isBuilt: boolean
  isOnAtFirst: boolean
}

const feature = (codename: string, name: string, description: string, more: Partial<Switch> = {}): Switch => ({
  codename,
  name,
  description,
  label: "",
  isBuilt: false,
  isOnAtFirst: true,
  ...more,
})

/** The page merges this list by position: its order never changes, and new switches go to the end. */
const switches = [
  feature("dates", "Dates", "Write dates that Plorin understands, such as “tomorrow”.", { isBuilt: true }),
  feature("dynamic_dates", "Date formats", "Show dates in the format that you choose.", { isBuilt: true }),
  feature("date_helper_popup", "Date helper", "Click a date to search for it or remove it.", { isBuilt: true }),
  feature("daily_notes", "Daily notes", "An item for every day.", { isBuilt: true }),
  feature("calendar", "Calendar", "Your days in a calendar.", { isBuilt: true }),
  feature("templates", "Templates", "Turn items into templates and use them again.", { isBuilt: true }),
  feature("bdl", "Backlinks", "See which items mention an item.", { isBuilt: true }),
  feature("dashboards", "Dashboards", "Show items side by side.", { isBuilt: true }),
  feature("paragraphs_and_headers", "Paragraphs and headings", "More ways to show an item.", { isBuilt: true }),
  feature("check", "To-do items", "Items with a checkbox.", { isBuilt: true }),
  feature("slash-command", "Slash menu", "Type “/” to choose a command.", { isBuilt: true }),
  feature("operators_autocomplete", "Search suggestions", "Suggest search operators while you type.", {
    isBuilt: true,
  }),
  feature("mirror_breadcrumbs", "Places of mirrors", "Show below a mirror where its original lives.", {
    isBuilt: true,
  }),
  feature("rich_tags", "Rich tags", "Tags may hold any characters, emoji too. Takes effect at the next start.", {
    isBuilt: true,
  }),
  feature("ultra_labs", "Experiments", "Try what is still being worked on.", { isBuilt: true }),
  feature(
    "keep_checkmarks_for_complex_item",
    "Keep bullets",
    "Show the bullets of to-dos, and of collapsed headings and paragraphs.",
    { isBuilt: true },
  ),
  feature("update_notifications", "Updates", "See what others changed in shared lists.", { isBuilt: true }),
  feature("team_spaces", "Team spaces", "Shared lists for a team.", { isBuilt: true }),
  feature("embedding_shared_nodes", "Shared lists in your outline", "Add lists that others share with you.", {
    isBuilt: true,
  }),
  feature("embedding_third_party", "Embedded pages", "Show videos and posts inside items.", {
    isBuilt: true,
    isOnAtFirst: false,
  }),
  feature("mentions_updates_only", "Only mentions", "Notify only when somebody mentions you.", {
    isBuilt: true,
    isOnAtFirst: false,
  }),
  feature("keep_keyboard_on_scroll", "Keep the keyboard", "Keep the keyboard open while scrolling.", {
    isOnAtFirst: false,
  }),
  feature("full_width_page", "Full-width page", "Let the outline use the whole width of the window.", {
    isBuilt: true,
    isOnAtFirst: false,
  }),
  feature(
    "always_visible_controls",
    "Always show arrows",
    "Show the arrows that expand and collapse items without pointing at them.",
    {
      isBuilt: true,
      isOnAtFirst: false,
    },
  ),
  feature("updates_chunk_and_collapse", "Group many updates", "Keep items with many unread changes closed.", {
    isBuilt: true,
  }),
  feature("help_button", "Help button", "Show a button in the corner that opens the help.", {
    isBuilt: true,
    isOnAtFirst: false,
  }),
  feature("push-people", "Notify people", "Send an email to the people whom an item mentions.", {
    isBuilt: true,
    isOnAtFirst: false,
  }),
]

const offered = switches.filter(({ isBuilt }) => isBuilt)

export const offeredFeatures: Feature[] = offered.map(({ codename, name, description, label }) => ({
  codename,
  name,
  description,
  label,
}))

export const isOffered = (codename: string) => offered.some(feature => feature.codename === codename)

/** The switches that are on: what the user chose, else what is on at first. */
export function featuresOn(chosen: Record<string, boolean>): Record<string, true> {
  const on: Record<string, true> = {}
  for (const { codename, isOnAtFirst } of offered) if (chosen[codename] ?? isOnAtFirst) on[codename] = true
  return on
}
