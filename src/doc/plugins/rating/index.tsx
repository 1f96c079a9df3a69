/*
 * Asks the user for a rating in a dialog as the app starts. The provider registers the dialog as a
 * service and hooks into `app:init`, where isDue decides from the layout, a first-load flag, the
 * account's age and a mark in local storage. A click on a star goes through rate, which records
 * the word and then shows an alert of thanks.
 */
import { useEffect, useState } from "react"
import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"
import { Icon } from "../../../org/kit/icons/icon"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { localStore } from "../../../org/storage/local-store"
import { getMainProjectTree } from "../../lookups/open-trees"

declare module "../../../metal/keys" {
  interface Services {
    rating: { show(): void }
  }
}

const ASKED_KEY = "rating-asked"
const DAY = 86_400_000

/** Asks for one to three stars: once, when the account is ten days old. */
const ratingProvider: Provider = {
  name: "doc/plugins/rating",

  register(app) {
    app.resolver("rating", () => ({ show }))
    hooks.middleware("app:init", (value, next) => {
      if (isDue()) {
        // Written before the dialog opens, so that a reload while it is still open doesn't ask
        // again by age.
        localStore.write(ASKED_KEY, "true")
        ioc("rating").show()
      }
      return next(value)
    })
  },
}

export default ratingProvider

function isDue(): boolean {
  if (platformFlags.mobileLayout) return false
  // The flag is enough by itself: age, open dialogs and the stored mark count only when it's
  // absent.
  if (pageGlobals.FIRST_LOAD_FLAGS.showFriendRecommendation) return true
  // By the account's age, since a start from the stored outline doesn't get the service's flag.
  const age = Date.now() - Date.parse(pageGlobals.COHORT ?? "")
  const isFree = !ioc("dialogs").current && !getMainProjectTree().isShared()
  // From ten days up to, but not including, thirty: 11 days passes, 30 doesn't. A cohort that
  // can't be parsed gives NaN, which fails both comparisons. While another dialog is open nothing
  // is marked, so a later start can still ask.
  return age >= 10 * DAY && age < 30 * DAY && isFree && !localStore.read(ASKED_KEY)
}

const ratings = [
  { word: "low", label: "It kinda stinks." },
  { word: "medium", label: "It’s okay." },
  { word: "high", label: "I love it!" },
]

const record = (step: string) =>
  ioc.maybe("ga")?.push(["page view", `/virtual/friend_recommendation_prompt/10_days/${step}`])

function show() {
  record("rating_prompted/")
  ioc("dialogs").show(<RatingPrompt />)
}

function rate(word: string) {
  record(`rating_given/${word}`)
  ioc("dialogs").showAlert("Thanks, we hope you enjoy Plorin.", "Thanks for your feedback!")
}

function RatingPrompt() {
  // -1 stands for no star: each star is then hollow, and the label falls back to a space that
  // keeps the line's height. At 1 the stars 0 and 1 are solid and the label is that of "medium".
  const [pointedAt, pointAt] = useState(-1)
  // Only the cleanup does something: it records the closing when the prompt unmounts, whichever
  // way that came about.
  useEffect(() => () => record("rating_dialog_closed/"), [])
  return (
    <>
      <DialogTitle>What do you think of Plorin?</DialogTitle>
      <DialogParagraph>Please click a star to rate Plorin.</DialogParagraph>
      <div className={cssClass({ display: "flex", justifyContent: "center" })}>
        {ratings.map(({ word, label }, index) => (
          <button
            key={word}
            type="button"
            aria-label={label}
            className={cssClass(starLook)}
            onMouseEnter={() => pointAt(index)}
            onMouseLeave={() => pointAt(-1)}
            onFocus={() => pointAt(index)}
            onBlur={() => pointAt(-1)}
            onClick={() => rate(word)}
          >
            <Icon icon="star" pack={index <= pointedAt ? "fas" : "far"} />
          </button>
        ))}
      </div>
      <DialogParagraph style={{ marginTop: 0, textAlign: "center", fontSize: 13 }}>
        {ratings[pointedAt]?.label ?? "\u00a0"}
      </DialogParagraph>
      <DialogParagraph style={{ marginBottom: 0 }}>
        You’ve been using Plorin for more than a week! We’d really appreciate it if you took a moment to let us know how
        useful Plorin is to you.
      </DialogParagraph>
    </>
  )
}

/**
 * `all` comes first because it resets what stands before it; the entries below build the look on a
 * bare button.
 */
const starLook = {
  all: "unset",
  display: "flex",
  padding: 8,
  borderRadius: 8,
  color: "#E8A800",
  fontSize: 40,
  cursor: "pointer",
  ...focusRing,
}
