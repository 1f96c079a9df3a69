import { useEffect, useState } from "react"
import { announce } from "../../../org/kit/menus/announce"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { leaveUpdatesView } from "./search-view"

/** Covers the updates view when nothing is left to read. */
export function CaughtUpPage() {
  const theme = useTheme()
  const [[icon, headline, subtext]] = useState(() => anyOf(celebrations))
  const [linkText] = useState(() => anyOf(linkTexts))
  useEffect(() => announce(`${headline} ${subtext}`), [headline, subtext])
  return (
    <div className={pageClass} style={{ background: theme.gray8 }}>
      <div aria-hidden style={{ fontSize: 64, lineHeight: 1.2 }}>
        {icon}
      </div>
      <h2 style={{ margin: 0, color: theme.gray1, fontSize: 24, fontWeight: 700, lineHeight: 1.3 }}>{headline}</h2>
      <div style={{ color: theme.gray3 }}>{subtext}</div>
      <button type="button" style={{ color: theme.headerButtonColorOn }} onClick={leaveUpdatesView}>
        {linkText}
      </button>
    </div>
  )
}

const anyOf = <T,>(choices: readonly T[]) => choices[Math.floor(Math.random() * choices.length)]!

const pageClass = cssClass(
  {
    position: "absolute",
    inset: 0,
    zIndex: 2,
    display: "flex",
    flexDirection: "column",
    alignItems: "center",
    gap: units(1),
    padding: `${units(15)}px ${units(2)}px`,
    minHeight: "fit-content",
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: 15,
    textAlign: "center",
    "& > button": {
      marginTop: units(2),
      border: "none",
      background: "none",
      cursor: "pointer",
      ...focusRing,
    },
    "& > button:hover": { textDecoration: "underline" },
  },
  "caughtUp",
)

const celebrations = [
  ["🤘", "You're all caught up!", "I hope you feel amazing right now."],
  ["🙌", "High Fives!", "You finished. I can hardly believe it."],
  ["🎁", "That's a wrap!", "Go and do something more interesting."],
  ["💥", "Bosh!", `That's a British word for "awesome".`],
  ["🔥", "You're on fire!", "Like, you finished. You're not actually burning."],
  ["🏖", "Done!", "Take a few minutes off ..."],
  ["🤩", "Success!", "You've reached the bottom of the pile 📚"],
  ["🦸", "Inbox zero hero!", "With great power comes great responsibility."],
  ["🎉", "Paaaartay!", "Like it's 1999? Remember Y2K?"],
  ["🧑\u200d💼", "Boss Mode!", "I find you both inspiring and intimidating."],
  ["🎓", "I'm so proud of you!", "We didn't think you could do it."],
  ["🙈", "Nothing to see here!", "Well, except that cute monkey."],
  ["🏆", "Good job!", "Cherish this moment forever."],
  ["🥇", "Finished!", "You get first prize."],
  ["🧼", "Nice job!", "You cleaned out all your updates."],
] as const

const linkTexts = [
  "Get back to Work!",
  "Onward and upward!",
  "Let's move on",
  "What's next?",
  "Resume doing other things",
  "Back to what you were doing",
  "You may proceed",
]
