import { resolve } from "node:path"
import { isOnOwnMachine, type ServiceContext } from "../service-context"
import type { UserRequest } from "../web/routes"
import { featuresOn, offeredFeatures } from "./features"
import type { User, Users } from "./users"

const day = 86_400_000

/** What a page needs to know of its user besides the outline. Each reply replaces the one before, so it is complete. */
export function userData(context: ServiceContext, user: User) {
  return {
    user: userRecord(context, user),
    features: offeredFeatures,
    settings: { ...settingsRecord(user), read_states: context.users.readStates(user.id) },
    globals: globalsFor(context, user),
  }
}

/** The same for the page of a link. A visitor has no account, and the settings that a new one would have. */
export function linkPageUserData(context: ServiceContext, user: User | undefined) {
  if (!user) return { features: [], settings: { ...defaultSettings, features: featuresOn({}) }, globals: [] }
  const data = userData(context, user)
  // The guides that greet a new user would write into somebody else's list.
  return { ...data, globals: data.globals.filter(([name]) => name !== "FIRST_LOAD_FLAGS") }
}

/** What tells an account from all others, also those that had its number before the data were lost. */
export const accountRecord = ({ id, joined }: User) => ({ id, dateJoined: new Date(joined).toISOString() })

function userRecord({ address }: ServiceContext, user: User) {
  const { email, newEmail, firstName, lastName, password } = user
  return {
    ...accountRecord(user),
    email: newEmail ?? email,
    fullName: [firstName, lastName].filter(Boolean).join(" "),
    firstName,
    lastName,
    hasPassword: password !== null,
    inviteLink: `${address}/signup/`,
  }
}

export const defaultSettings = {
  theme: "default",
  font: "system",
  show_keyboard_shortcuts: false,
  unsubscribe_from_summary_emails: true,
  display_image_previews_as_thumbnails: false,
  same_color_for_links: false,
  backup_to_dropbox: false,
  saved_views_json: "[]",
  // Nothing is fetched from elsewhere before the user asks for it.
  ignore_youtube: true,
  ignore_twitter: true,
}

export function settingsRecord({ settings, features, email, newEmail, secondFactor }: User) {
  const { show_completed: _global, ...chosen } = settings
  const address = newEmail ?? email
  return {
    ...defaultSettings,
    ...chosen,
    email: address,
    username: address,
    features: featuresOn(features),
    mfa: { enabled: secondFactor !== null && JSON.parse(secondFactor).isOn === true },
  }
}

function globalsFor(context: ServiceContext, { settings, joined, lastReport, firstLoads }: User): [string, unknown][] {
  const cohort = new Date(joined).toISOString().slice(0, 10)
  return [
    ["SHOW_COMPLETED_DEFAULT", settings.show_completed ?? true],
    ["SEND_TIMEZONE_TO_SERVER", true],
    ["COHORT", cohort],
    ["EXPERIMENTS", { weekly_report: { group: "test" } }],
    ["LAST_WEEKLY_REPORT", lastReport ?? cohort],
    ["USER_EMAIL_ADDED", false],
    ["USER_IS_PLORIN_DEV", false],
    ["PLORIN_ENV", ""],
    ["MAIL_OUTBOX", outboxOf(context)],
    [
      "FIRST_LOAD_FLAGS",
      { isNewUser: firstLoads === 0, showFriendRecommendation: firstLoads === 1 && context.now() - joined >= 10 * day },
    ],
  ]
}

/** Where mails lie for want of a mail server, as the page tells the user. */
function outboxOf(context: ServiceContext): string {
  if (context.mailer.reachesPeople) return ""
  return isOnOwnMachine(context) ? resolve(context.folder.path, "outbox") : "the folder “outbox” of its server's data"
}

/** Changes what pages show of a user's account. The user's other pages are told. */
export function changeAccount(
  { documents, users }: ServiceContext,
  { user, client }: Pick<UserRequest, "user" | "client">,
  values: Parameters<Users["update"]>[1],
): void {
  documents.change(client, effects => {
    users.update(user.id, values)
    effects.accounts.add(user.id)
  })
}

/** The flags of a first load hold until a page has started with them: then it exchanges changes. */
export function noteFirstLoad({ users, now }: ServiceContext, { id, firstLoads, joined }: User): void {
  if (firstLoads === 0 || (firstLoads === 1 && now() - joined >= 10 * day)) {
    users.update(id, { firstLoads: firstLoads + 1 })
  }
}
