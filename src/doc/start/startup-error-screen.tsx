/*
 * Draws the screen for a start that failed and picks one of two ways out. Without unsaved data it
 * offers another try and shows the error message; with unsaved data it shows that data for copying
 * and offers a reset that clears the user's storage. The reset asks first if it finds a last copy
 * that would be lost, and reloads only after the clearing is done.
 */
import type { ReactNode } from "react"
import { reportLog, reportWarn } from "../../org/errors/report"
import { Button } from "../../org/kit/controls/button"
import {
  COLOR_ACCENT,
  COLOR_GRAY_1,
  COLOR_GRAY_3,
  COLOR_GRAY_4,
  COLOR_GRAY_5,
  COLOR_GRAY_8,
  COLOR_RED,
} from "../../org/kit/style/colors"
import { cssClass } from "../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../org/kit/style/font-metrics"
import { pageGlobals } from "../../org/platform/page-globals"
import { clearUserStorage } from "../commands/page/log-out"
import { reloadPageFromServer } from "../commands/page/reload"
import { explainLastCopy, findLastCopy } from "../sync/last-copy"

interface Props {
  errorMessage: string
  /** What the service hasn't confirmed, as text to copy. */
  unsavedData?: string
  /** Shows the screen in its place in the page, not over it. */
  debug?: boolean
}

const LONGEST_MESSAGE = 200

/** Takes the page's place when it cannot start. */
export function StartupErrorScreen({ errorMessage, unsavedData, debug = false }: Props) {
  // Empty unsaved data counts as none, so the screen then shows the error message instead of the
  // reset. With `debug` the two position styles are left out and the screen stays in the flow of
  // the page.
  return (
    <div className={cssClass({ ...screen, ...(!debug && { position: "fixed", inset: 0 }) })}>
      <Face />
      <div className={heading}>
        {unsavedData
          ? "Plorin is having trouble starting, and may be unable to save your data."
          : "Plorin is having trouble starting."}
      </div>
      {unsavedData ? <Rescue unsavedData={unsavedData} /> : <Retry errorMessage={errorMessage} />}
    </div>
  )
}

/**
 * Shows at most the first 200 characters: of a message with 250, the last 50 are cut. The sentence
 * about email appears only if a support address is set.
 */
function Retry({ errorMessage }: { errorMessage: string }) {
  return (
    <>
      <TryAgain />
      <div className={hint}>
        {pageGlobals.SUPPORT_EMAIL && (
          <>
            If this happens repeatedly, please email <Support /> with the error message shown below.
          </>
        )}
      </div>
      <div className={message}>{errorMessage.slice(0, LONGEST_MESSAGE)}</div>
    </>
  )
}

/** Loses nothing, also with unsent edits. */
function TryAgain() {
  return (
    <Button large style={{ marginTop: 24 }} onClick={() => void reloadPageFromServer()}>
      Try again
    </Button>
  )
}

function Rescue({ unsavedData }: { unsavedData: string }) {
  // The order matters: a refusal returns before anything is deleted, and the reload waits for the
  // clearing so that the new start doesn't find the old storage. If the clearing fails, the reload
  // doesn't happen. An error while looking for the last copy is reported and doesn't reject the
  // reset.
  const reset = async () => {
    const lastCopy = await findLastCopy().catch(reportLog)
    if (lastCopy && !confirm(`${explainLastCopy(lastCopy)} Reset the app and lose it?`)) return
    reportWarn("Resetting app to recover from initialization error.")
    await clearUserStorage()
    await reloadPageFromServer()
  }
  return (
    <>
      <TryAgain />
      <div className={warning}>
        Before you reset the app, we recommend making a copy of the data below
        {pageGlobals.SUPPORT_EMAIL && (
          <>
            , and emailing <Support /> for help
          </>
        )}
        .
      </div>
      <Button large style={{ marginBottom: 24 }} onClick={reset}>
        Reset the app
      </Button>
      <textarea className={data} readOnly value={unsavedData} />
    </>
  )
}

function Support(): ReactNode {
  return <a href={`mailto:${pageGlobals.SUPPORT_EMAIL}`}>{pageGlobals.SUPPORT_EMAIL}</a>
}

/**
 * The eyes are 6 units wide and begin at 10 and 20, so they span 10 to 16 and 20 to 26, evenly
 * about the middle of the face at 18. Screen readers skip the drawing.
 */
function Face() {
  return (
    <svg
      className={face}
      viewBox="0 0 36 36"
      width={180}
      height={180}
      fill="none"
      stroke="#ddd"
      strokeLinecap="round"
      aria-hidden="true"
    >
      <circle cx={18} cy={18} r={17} />
      <circle cx={18} cy={24} r={6} />
      {[10, 20].map(x => (
        <path key={x} transform={`translate(${x} 4)`} d="M0 4l6 6M6 4l-6 6M0 1.5q3-3 6 0" />
      ))}
    </svg>
  )
}

/**
 * Stays a plain object, unlike the styles below, because the component merges the position into it
 * before making the class.
 */
const screen = {
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  textAlign: "center",
  boxSizing: "border-box",
  padding: "5%",
  overflow: "auto",
  fontFamily: SYSTEM_FONT.fontFamily,
  lineHeight: 1.4,
  color: COLOR_GRAY_1,
  // The page may already have put on a dark theme.
  background: COLOR_GRAY_8,
  userSelect: "text",
} as const
/**
 * The automatic margin above the face and the one below the last block share the free height,
 * which centres the content. When the content is taller than the screen they shrink to nothing,
 * and its top can still be scrolled to.
 */
const face = cssClass({ marginTop: "auto", flexShrink: 0 })
const heading = cssClass({ marginTop: 24, maxWidth: 360, fontSize: 20 })
const hint = cssClass({ marginTop: 24, maxWidth: 360, color: COLOR_GRAY_3 })
/**
 * Breaks even a long run without spaces, such as an address in an error, so it can't widen the
 * screen.
 */
const message = cssClass({ marginTop: 24, marginBottom: "auto", color: COLOR_GRAY_4, overflowWrap: "anywhere" })
const warning = cssClass({ margin: "12px 0", maxWidth: 360, color: COLOR_RED })
/**
 * Without flexShrink 0 the column could squeeze the text box below its 180 pixels on a low screen.
 */
const data = cssClass({
  boxSizing: "border-box",
  flexShrink: 0,
  width: "100%",
  maxWidth: 360,
  height: 180,
  marginBottom: "auto",
  padding: "6px 12px",
  border: `1px solid ${COLOR_GRAY_5}`,
  borderRadius: 4,
  fontFamily: 'Consolas, Monaco, "Lucida Console", "Andale Mono", monospace',
  fontSize: 12,
  lineHeight: "14px",
  "&:focus": { borderColor: COLOR_ACCENT, outline: "none" },
})
