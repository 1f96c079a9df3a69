/*
 * Draws the help dialog: a row of buttons made from the configured panes, and the chosen pane
 * below. Two of the panes are written here, one that offers example outlines fetched from the
 * server and one that leads to support; the others are imported and gathered with them in
 * `standardPanes`, where the help provider looks them up by name. The examples go through the same
 * video library as the feature videos, with an offer to build the outline in place of a player.
 * Box and content are styled as a pair, so that only the pane scrolls.
 */
import { useEffect, useState } from "react"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { ajax } from "../../../org/envoy/ajax"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass, important } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { safeInset } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage, pageGlobals } from "../../../org/platform/page-globals"
import { guides } from "../../../org/ports/guides"
import type { GuideListing } from "../../model/guide"
import { showReportProblemDialog } from "../../shell/report-problem"
import type { HelpDialogPane } from "."
import { Commands } from "./commands"
import { FeatureGuide, FeatureVideos } from "./features"
import { type Book, VideoLibrary } from "./video-library"

/** A row of buttons, and below it the pane that was chosen. */
export function HelpDialog() {
  const panes: HelpDialogPane[] = ioc.configured("help.dialog.panes", [])
  // The first configured pane is open at the start; with an empty configuration there is none, and
  // no section is drawn. The chosen button is found by comparing objects, not titles. Since the
  // section's key is the title, a switch mounts the pane afresh: its state is lost, and Examples
  // fetches again, which is how a user retries after a failure.
  const [current, setCurrent] = useState(panes[0])
  return (
    <div data-dialog-name="Help" className={cssClass(contentLook, "help-dialog")}>
      <div className={cssClass({ display: "flex", flexWrap: "wrap", gap: 4, margin: "-2px 40px 20px 0" })}>
        {panes.map(pane => (
          <Button
            key={pane.title}
            buttonStyle={pane === current ? ButtonStyle.Standard : ButtonStyle.Secondary}
            aria-current={pane === current}
            onClick={() => setCurrent(pane)}
          >
            {pane.title}
          </Button>
        ))}
      </div>
      {current && (
        <section key={current.title} aria-label={current.title} className={cssClass(paneLook)}>
          <current.Component />
        </section>
      )}
    </div>
  )
}

export const standardPanes = { FeatureVideos, FeatureGuide, Examples, Commands, Support }

const LOW_WINDOW = "@media (max-height: 720px)"

/** In the lower right corner, so that most of the outline stays in sight. */
export const dockedBox = {
  position: "fixed",
  right: safeInset("right"),
  bottom: safeInset("bottom"),
  height: "auto",
  maxHeight: "none",
  paddingBottom: 0,
  borderRadius: "6px 0 0",
  [LOW_WINDOW]: { height: important("calc(100dvh - 47px)") },
} as const

/**
 * The column has a definite height so that the pane, with `flex: 1` and its own overflow, scrolls
 * while the buttons stay put. In a window of at most 720px, 592px could be too tall, so the height
 * becomes 100% of the box, which `dockedBox` sizes from the window under the same condition.
 * Change the two together.
 */
const contentLook = { display: "flex", flexDirection: "column", height: 592, [LOW_WINDOW]: { height: "100%" } }
/** Reaches into the box's padding, where the scroll bar takes no room from the video. */
const paneLook = {
  flex: 1,
  margin: "0 -24px",
  padding: `4px ${platformFlags.mobileLayout ? 24 : 8}px 24px 24px`,
  overflowY: "scroll",
  outline: "none",
}

const EXAMPLES_OWNER = "pl"

/**
 * No `videoId` is ever set on these, so the library draws no player for them, strikes none out as
 * watched and starts on the first.
 */
interface Example extends Book {
  description: string
  /** The name of the guide that builds it. */
  template: string
}

function Examples() {
  // Undefined while they load; none when that has failed.
  const [examples, setExamples] = useState<Example[]>()
  // `void` keeps the promise from being returned, since React takes an effect's return value for a
  // cleanup function. A failed request ends as an empty list and so shows the same message as a
  // reply without usable examples.
  useEffect(() => void fetchExamples().then(setExamples, () => setExamples([])), [])

  if (!examples) return null
  if (!examples.length) {
    return (
      <DialogParagraph>
        Examples are currently unavailable. Please check your Internet connection and try again.
      </DialogParagraph>
    )
  }
  return (
    <VideoLibrary
      books={examples}
      listTitle="More Examples"
      renderBook={example => <ExampleOffer {...example} />}
      onBookSelect={({ template }) => trackAppEvent("Template: Browsed", { template_name: template })}
    />
  )
}

async function fetchExamples(): Promise<Example[]> {
  const { data } = await ajax<{ data: GuideListing[] }>(`/api/g/${EXAMPLES_OWNER}`)
  // The owner's listing may hold other guides too; only slugs that begin with "help-" belong here.
  // A slug "help-plan" gives the template "g/pl/help-plan", the form that both `initGuide` and the
  // tracking events receive.
  return data
    .filter(({ slug }) => slug.startsWith("help-"))
    .map(({ slug, title, description }) => ({
      slug,
      name: title,
      description,
      template: `g/${EXAMPLES_OWNER}/${slug}`,
    }))
}

function ExampleOffer({ description, template }: Example) {
  const theme = useTheme()
  // Browsing an example and starting it are tracked as separate events with the same
  // `template_name`, so the two can be set against each other.
  const start = () => {
    trackAppEvent("Template: Embedded", { template_name: template })
    guides.initGuide(template)
  }
  return (
    <>
      <DialogParagraph style={{ marginTop: 0, minHeight: 40, fontSize: 13 }}>{description}</DialogParagraph>
      {/* An example is built at home, which the page of a link doesn't have. */}
      {!isLinkPage() && (
        <Button large buttonStyle={ButtonStyle.Primary} extraClassName="try-example-button" onClick={start}>
          Try this example
        </Button>
      )}
      <hr className={cssClass({ margin: "24px 0 0", border: "none", borderTop: `1px solid ${theme.lineColor}` })} />
    </>
  )
}

/** Where the operator has named no portal, a report reaches them all the same. */
function Support() {
  const theme = useTheme()
  // Read at each render, so the pane follows the value that the page holds when it is drawn. An
  // empty address counts as none.
  const { SUPPORT_URL } = pageGlobals
  // Shared by the link in the text and the button, so both open the portal in a new tab. Without
  // an address it isn't used, and the button gets a click handler instead.
  const portal = { href: SUPPORT_URL, target: "_blank", rel: "noreferrer" }
  return (
    <>
      <DialogTitle>Plorin Support</DialogTitle>
      {SUPPORT_URL ? (
        <DialogParagraph>
          Please visit our{" "}
          <a {...portal} style={{ color: theme.buttonHoverColorPrimary }}>
            customer support portal
          </a>{" "}
          to ask a question and view answers to common questions:
        </DialogParagraph>
      ) : (
        <DialogParagraph>Please write to us if you have a question, or if something is not working:</DialogParagraph>
      )}
      <Button buttonStyle={ButtonStyle.Primary} {...(SUPPORT_URL ? portal : { onClick: showReportProblemDialog })}>
        Get support
      </Button>
    </>
  )
}
