/*
 * Shows the published templates in two places, a dialog and a row on the page, both drawn from the
 * store behind ioc("tpl-browser"). Each place asks the store to refresh in an effect and redraws
 * as an observer while the state goes from loading to success or failure. In the dialog a click
 * chooses a card and the button starts it, while in the gallery the click itself starts the
 * template. Failures are told outside the lists, by an alert or a message, and the list then draws
 * nothing.
 */
import { observable, runInAction } from "mobx"
import { observer } from "mobx-react-lite"
import { useEffect, useState } from "react"
import { ioc } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { Icon } from "../../../org/kit/icons/icon"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import type { GuideListing } from "../../model/guide"
import { startTemplate } from "./gallery-store"

export function showTemplateBrowser(): void {
  ioc("dialogs").show(<TemplateChooser />)
}

function TemplateChooser() {
  // Lives as long as the dialog's content, so each opening begins with nothing chosen and the
  // button disabled.
  const [chosen, setChosen] = useState<GuideListing>()
  // The dialog is closed before the template starts, so it isn't in the way of what the template
  // shows or adds.
  const start = () => {
    ioc("dialogs").hide()
    if (chosen) startTemplate(chosen)
  }
  return (
    <>
      <DialogTitle>Choose a template</DialogTitle>
      <TemplateList chosen={chosen} onChoose={setChosen} />
      <div className={cssClass({ marginTop: 16, textAlign: "right" })}>
        <Button
          large
          disabled={!chosen}
          buttonStyle={chosen ? ButtonStyle.Primary : ButtonStyle.Standard}
          onClick={start}
        >
          Use this template
        </Button>
      </div>
    </>
  )
}

interface ListProps {
  chosen: GuideListing | undefined
  onChoose(entry: GuideListing): void
}

const TemplateList = observer(function TemplateListView({ chosen, onChoose }: ListProps) {
  const store = ioc("tpl-browser").data
  // Loads anew at each opening, which is what makes a second try work after a failure. The store
  // keeps a failed request as its error instead of rejecting, so then() alone covers both
  // outcomes.
  useEffect(() => {
    let isShown = true
    // The alert would take the place of whatever dialog the user has opened since.
    void store.refresh().then(() => isShown && store.error && ioc("dialogs").showAlert(store.error))
    // Runs when the dialog is closed. A request still on its way then ends without an alert,
    // though its result goes into the store all the same.
    return () => {
      isShown = false
    }
  }, [store])

  // Loading is tested before the error, because refresh() leaves the old error in place until the
  // new reply is there. The other way round, a second try would show an empty dialog instead of
  // the spinner.
  if (store.loading) return drawSpinner()
  if (store.error) return null
  return (
    <div className={cssClass(listLook)}>
      {store.data?.map(entry => (
        <TemplateCard key={entry.slug} entry={entry} isChosen={entry.slug === chosen?.slug} onClick={onChoose} />
      ))}
    </div>
  )
})

// In a low window the button below it stays in sight.
const listLook = {
  display: "grid",
  gap: 8,
  maxWidth: 500,
  maxHeight: "min(415px, 80dvh - 180px)",
  marginTop: 20,
  // The scroll bar would touch the cards. Touch screens draw it over them.
  paddingRight: platformFlags.mobileLayout ? 0 : 8,
  overflowY: "auto",
} as const

/** It outlives the gallery, which leaves the page with every zoom. */
const galleryView = observable({
  mounted: false,
  open: true,
  // It relies on "this", so it has to be called on galleryView and not passed on as a bare
  // function.
  toggle(open: boolean) {
    this.open = open
  },
})

/** A row of templates above the outline. A click uses one at once. */
export const TemplateGallery = observer(function TemplateGalleryView() {
  const theme = useTheme()
  const store = ioc("tpl-browser").data
  // Loads for the first gallery that is mounted and not again when the user zooms out to it. The
  // flag is set before the request, so a gallery that comes back while the list is loading doesn't
  // send a second one.
  useEffect(() => {
    if (galleryView.mounted) return
    runInAction(() => (galleryView.mounted = true))
    void store.refresh().then(() => store.error && ioc("messages").failure(drawOffline(), 5000))
  }, [store])

  // The dialog refreshes the same store. While it loads, the gallery too becomes a spinner, and
  // after a failure it is gone until a refresh succeeds.
  if (store.loading) return drawSpinner()
  if (store.error) return null
  // Read during drawing, so that the observer redraws when the row is hidden or shown. The heading
  // and its button stay either way.
  const { open } = galleryView
  const look = cssClass({
    marginTop: 16,
    "> header": { display: "flex", justifyContent: "space-between", marginBottom: 8, fontWeight: 600 },
    "> header > button": { all: "unset", color: theme.gray3, fontWeight: "normal", cursor: "pointer", ...focusRing },
    "> div": { display: "flex", gap: 8, overflowX: "auto", scrollbarWidth: "none" },
    "> div > button": { flex: "0 0 220px", minWidth: 0 },
    small: { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
    "@media print": { display: "none" },
  })
  return (
    <section className={look} aria-label="Templates">
      <header>
        Templates
        <button type="button" aria-expanded={open} onClick={() => galleryView.toggle(!open)}>
          {open ? "Hide" : "Show"}
        </button>
      </header>
      {open && (
        <div>
          {store.data?.map(entry => (
            <TemplateCard key={entry.slug} entry={entry} onClick={startTemplate} />
          ))}
        </div>
      )}
    </section>
  )
})

/**
 * The gallery leaves out isChosen, and React then writes no aria-pressed at all: its cards are
 * plain buttons. In the dialog the attribute is true or false, which makes them toggles.
 */
interface CardProps {
  entry: GuideListing
  isChosen?: boolean
  onClick(entry: GuideListing): void
}

function TemplateCard({ entry, isChosen, onClick }: CardProps) {
  const theme = useTheme()
  const accent = theme.buttonHoverColorPrimary
  // The chosen card gets its thicker edge from an inner shadow and not from a wider border, so
  // choosing a card doesn't shift its text or its neighbours.
  const look = cssClass({
    all: "unset",
    padding: "7px 14px",
    border: `1px solid ${theme.gray5}`,
    borderRadius: 7,
    fontWeight: 500,
    lineHeight: "20px",
    cursor: "pointer",
    "&:hover": { borderColor: theme.gray4 },
    "&[aria-pressed=true]": { borderColor: accent, boxShadow: `inset 0 0 0 1px ${accent}` },
    // Drawn inside the card: the list that scrolls would cut off an outer ring.
    "&:focus-visible": { outline: `2px solid ${theme.gray3}`, outlineOffset: -4 },
    small: { display: "block", color: theme.gray3, fontSize: 13, fontWeight: "normal" },
  })
  // Hands over the entry instead of the click event, so setChosen and startTemplate can be passed
  // in as they are.
  return (
    <button type="button" className={look} aria-pressed={isChosen} onClick={() => onClick(entry)}>
      {entry.title}
      <small>{entry.description}</small>
    </button>
  )
}

const drawSpinner = () => <Spinner size={40} style={{ margin: "24px auto" }} />

/**
 * A function, so the message is built when a load has failed and not when the module is read.
 */
const drawOffline = () => (
  <>
    <Icon icon="ban" /> You’re offline. Check your connection and try again.
  </>
)
