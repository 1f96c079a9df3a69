/*
 * Supplies ready-made initialization data for a page without an account: a writable tree with no
 * items, fixed globals, anonymous settings and a handful of feature descriptions. Nothing is
 * fetched or stored, and the only input is the list of codenames, which is turned into
 * descriptions at each call.
 */
import type { FeatureDescription, FeatureName } from "../../org/state/app-state"
import type { InitializationData } from "../model/initialization-data"

/**
 * One text for all the features below, which differ only in their codename.
 */
const description = "Try what is new before everybody else does"
/**
 * The element type lets the compiler refuse a codename that `FeatureName` doesn't know.
 */
const codenames: FeatureName[] = ["beta_redirect", "embedding_third_party", "daily_notes", "dates", "help_button"]

/** What a guide page starts from: an empty outline that belongs to nobody. */
export function makeDemoData(): InitializationData {
  // A new object each time, so edits to one page's tree or settings can't show up in the next.
  // Mind the formats: the transaction id and `saved_views_json` are strings, and the polling
  // interval of 3,600,000 milliseconds is one hour.
  return {
    projectTreeData: {
      clientId: "guide-client-this-should-be-set-elsewhere",
      mainProjectTreeInfo: {
        rootProject: null,
        rootProjectChildren: [],
        initialMostRecentOperationTransactionId: "0",
        initialPollingIntervalInMs: 3_600_000,
        serverExpandedProjectsList: [],
        isReadOnly: false,
        ownerId: 1,
        dateJoinedTimestampInSeconds: 1536607106,
        shareType: null,
      },
      auxiliaryProjectTreeInfos: [],
    },
    globals: [
      ["SEND_TIMEZONE_TO_SERVER", false],
      ["SHOW_COMPLETED_DEFAULT", true],
      ["COHORT", "2018-09-10"],
      [
        "EXPERIMENTS",
        {
          onboarding_emails: { group: "test", code: 2 },
          organize_your_thoughts: { group: "control" },
          weekly_report: { group: "control", code: 73 },
          friend_recommendation_v1: { group: "test", code: 6 },
        },
      ],
      ["LAST_WEEKLY_REPORT", "2011-10-1"],
      ["USER_EMAIL_ADDED", false],
      ["USER_IS_PLORIN_DEV", false],
      ["PLORIN_ENV", ""],
    ],
    settings: {
      theme: "default",
      font: "system",
      show_keyboard_shortcuts: false,
      unsubscribe_from_summary_emails: false,
      backup_to_dropbox: false,
      email: "anonymous",
      username: "anonymous",
      saved_views_json: "[]",
      ignore_twitter: false,
      ignore_youtube: false,
      font_size: 16,
      features: {},
    },
    features: codenames.map((codename): FeatureDescription => ({ codename, name: "Beta", description, label: "" })),
  }
}
