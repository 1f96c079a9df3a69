/*
 * Answers requests to read and change a user's settings and feature switches. A change starts from
 * a copy of the stored settings, takes over what the form names, and goes through `changeAccount`.
 * Starred locations come as a delta, which `changedLocations` merges into the stored JSON text.
 * The first backup comes last, because it needs both the old and the new state of its switch.
 */
import { z } from "zod"
import { parseJson, Refusal, type Routes, type UserRequest } from "../web/routes"
import { isOffered } from "./features"
import { accountRecord, changeAccount, defaultSettings, settingsRecord } from "./user-data"
import type { User } from "./users"

const flags = [
  "show_keyboard_shortcuts",
  "unsubscribe_from_summary_emails",
  "display_image_previews_as_thumbnails",
  "same_color_for_links",
  "backup_to_dropbox",
  "ignore_youtube",
  "ignore_twitter",
  "show_completed",
]

const changedSettings = z.object({
  theme: z.string().max(100).optional(),
  font: z.string().max(100).optional(),
  saved_views_json_delta: z.string().optional(),
})

/** In characters. Each change reads all of them, and everybody waits for it. */
const largestStarred = 2 ** 20

/**
 * Loose objects keep keys that aren't named here, so a location is stored with whatever else the
 * page sent in it.
 */
const location = z.looseObject({
  zoomedProject: z.looseObject({ projectid: z.string().nullish(), auxiliaryRootProjectId: z.string().nullish() }),
  searchQuery: z.string().nullish(),
})
const starred = z.array(location)
const starredChange = z.object({ added: starred.optional(), removed: starred.optional() })
type Location = z.infer<typeof location>

/** The user's settings and feature switches. */
export function addSettingsRoutes(routes: Routes): void {
  const { context } = routes

  routes.user("get", "/get_settings", ({ user }) => ({ ...settingsRecord(user), account: accountRecord(user) }))

  routes.user("post", "/change_settings", ({ form, user, client }) => {
    const settings = { ...user.settings }
    const { theme, font, saved_views_json_delta } = changedSettings.parse(form)
    if (theme !== undefined) settings.theme = theme
    if (font !== undefined) settings.font = font
    // A flag that the form leaves out keeps its stored value. One that is there with anything but
    // "yes" is turned off.
    for (const flag of flags) if (flag in form) settings[flag] = form[flag] === "yes"
    if (saved_views_json_delta) {
      const stored = String(settings.saved_views_json ?? defaultSettings.saved_views_json)
      settings.saved_views_json = changedLocations(stored, saved_views_json_delta)
    }
    changeAccount(context, { user, client }, { settings })
    // `user` still holds the settings from before the change, so only a switch from off to on gets
    // here.
    if (settings.backup_to_dropbox && !user.settings.backup_to_dropbox) makeFirstBackup(user)
    return {}
  })

  function makeFirstBackup(user: User) {
    try {
      context.backups.make(user)
    } catch (error) {
      // The setting is stored all the same. The page that opens with the switch says when nothing can be written.
      context.log(`A backup failed: ${(error as Error).message}`)
    }
  }

  const setFeature = (isOn: boolean) => (request: UserRequest) => {
    const codename = request.c.req.param("codename")!
    if (!isOffered(codename)) throw new Refusal(404)
    changeAccount(context, request, { features: { ...request.user.features, [codename]: isOn } })
    return {}
  }
  routes.user("post", "/features/enable/:codename", setFeature(true))
  routes.user("post", "/features/disable/:codename", setFeature(false))
}

function changedLocations(stored: string, deltaText: string): string {
  const { added = [], removed = [] } = starredChange.parse(parseJson(deltaText))
  const locations = new Map(starred.parse(JSON.parse(stored)).map(entry => [keyOf(entry), entry]))
  // Removal comes first, so an entry in both lists moves to the end with its new content: stored
  // A, B with A removed and A, C added gives B, A, C.
  for (const entry of removed) locations.delete(keyOf(entry))
  for (const entry of added) if (!locations.has(keyOf(entry))) locations.set(keyOf(entry), entry)
  const changed = JSON.stringify([...locations.values()])
  // A list that is already over the limit can still shrink or keep its length, but not grow.
  if (changed.length > Math.max(largestStarred, stored.length)) throw new Refusal(413)
  return changed
}

/**
 * A missing id and a null one give the same key.
 */
const keyOf = ({ zoomedProject, searchQuery }: Location) =>
  JSON.stringify([zoomedProject.auxiliaryRootProjectId ?? "None", zoomedProject.projectid ?? "None", searchQuery ?? ""])
