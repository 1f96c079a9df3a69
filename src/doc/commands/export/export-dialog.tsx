/*
 * Hands the user a list in a chosen format, by copying or as a download. The dialog keeps the
 * chosen format and the last text written; another choice makes that text stale, brings back the
 * spinner and has the list written anew when the browser is idle. The finished text goes to the
 * preview, which draws it in parts as the user scrolls, so the page may hold only its beginning.
 * Copying the whole list therefore takes the text from `data` and not from the page.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react"
import { selectNodeContents } from "../../../editor/caret"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { COLOR_GRAY_1, COLOR_GRAY_3, COLOR_GRAY_6 } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { fingerRoom } from "../../../org/kit/style/finger-room"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import type { Reference } from "../../classes/reference"
import { EXPORT_STYLES, EXPORTED_COLORS } from "../clipboard/export-styles"
import { withStyles } from "../clipboard/item-html"
import { SHORTCUT_COPY } from "../shortcuts"
import { downloadExport } from "./export-file"
import { ExportFormat, exporters } from "./exporters"

/**
 * The dialog opens with the first entry, and the radio buttons follow this order. The state holds
 * one of these very objects, since `checked` compares by identity.
 */
const formats = [
  { format: ExportFormat.Html, label: "Formatted", contentType: "text/html", extension: "html" },
  { format: ExportFormat.Text, label: "Plain text", contentType: "text/plain", extension: "txt" },
  { format: ExportFormat.Opml, label: "OPML", contentType: "text/xml", extension: "opml" },
  { format: ExportFormat.GuideJson, label: "Guide JSON", contentType: "application/json", extension: "json" },
]

interface Props {
  /**
   * A dependency of the effect that exports: a caller that passes a new array with each render
   * starts the whole export again each time.
   */
  projectReferences: Reference[]
  ignoreSearch: boolean
}

/** Shows the items in one format, selected and ready to copy. */
export function ExportDialog({ projectReferences, ignoreSearch }: Props) {
  const [chosen, setChosen] = useState(formats[0]!)
  const [written, setWritten] = useState<{ format: ExportFormat; data: string }>()
  const { format } = chosen
  // After a switch from HTML to OPML, `written` still holds the HTML until the effect has run.
  // Comparing the formats gives undefined for that time, so the spinner shows and the old text
  // never lands in the new preview.
  const data = written?.format === format ? written.data : undefined

  // Runs after the dialog has been drawn with its spinner: exporting a whole outline takes a while.
  useEffect(() => {
    const write = () => {
      try {
        setWritten({ format, data: exporters[format](projectReferences, ignoreSearch) })
      } catch (error) {
        // This runs in an idle callback, where React catches nothing. Without text the spinner
        // would turn for ever, so the dialog closes.
        reportLog(error)
        ioc("dialogs").hide()
        ioc("messages").failure("The list could not be exported.")
      }
    }
    // Waits for idle time, but about half a second at most. The cleanup drops a request that
    // hasn't run, so a quick walk through the formats exports only the last one.
    const request = requestIdleCallback(write, { timeout: 500 })
    return () => cancelIdleCallback(request)
  }, [format, projectReferences, ignoreSearch])

  const download = (event: MouseEvent) => {
    event.preventDefault()
    // Only a single item can lend its name to the download; several have no title in common.
    const title = projectReferences.length === 1 ? projectReferences[0]!.getNameInPlainText() : undefined
    // A click that comes before the text is ready exports at once instead of waiting for the
    // effect.
    downloadExport(data ?? exporters[format](projectReferences, ignoreSearch), chosen, title ?? undefined)
  }

  // The `key` gives each format a Preview of its own: the element may change from a div to a
  // textarea, and parts left undrawn belong to the old text.
  return (
    <>
      <DialogTitle>Export</DialogTitle>
      <div className={cssClass({ position: "relative", margin: "24px 0" })} aria-busy={data === undefined}>
        <Preview
          key={format}
          isHtml={format === ExportFormat.Html}
          data={data}
          writePlainText={() => exporters[ExportFormat.Text](projectReferences, ignoreSearch)}
        />
        {data === undefined && (
          <div className={cssClass({ position: "absolute", inset: 0, display: "grid", placeItems: "center" })}>
            <Spinner size={36} />
          </div>
        )}
      </div>
      <div
        role="radiogroup"
        aria-label="Format"
        className={cssClass({ display: "flex", justifyContent: "space-evenly" })}
      >
        {formats
          .filter(each => each.format !== ExportFormat.GuideJson || pageGlobals.USER_IS_PLORIN_DEV)
          .map(each => (
            <label
              key={each.format}
              className={cssClass({
                position: "relative",
                display: "flex",
                alignItems: "center",
                gap: 6,
                fontSize: 14,
                ...fingerRoom,
              })}
            >
              <input
                type="radio"
                name="export-format"
                style={{ margin: 0 }}
                checked={each === chosen}
                onChange={() => setChosen(each)}
              />
              {each.label}
            </label>
          ))}
      </div>
      <p
        className={cssClass({
          margin: "24px 0 0",
          color: COLOR_GRAY_3,
          fontSize: 12,
          lineHeight: "18px",
          textAlign: "center",
        })}
      >
        Press {platformFlags.mobileLayout ? <CopyButton /> : <em>{SHORTCUT_COPY}</em>} to copy your list. You can paste
        it anywhere.
        <br />
        (Or{" "}
        <a
          href="#download"
          className={cssClass(textButton, "js--desktopLinkHandlerIgnore")}
          onMouseDown={keepFocus}
          onClick={download}
        >
          click to download
        </a>
        .)
      </p>
    </>
  )
}

/**
 * Worn by a link and by a button, so it takes away the button's own frame and font to let both
 * read as words of the sentence.
 */
const textButton: StyleRecord = {
  position: "relative",
  padding: 0,
  border: "none",
  background: "none",
  color: "inherit",
  font: "inherit",
  textDecoration: "underline",
  ...fingerRoom,
}

/** For touch screens, where no key copies. */
function CopyButton() {
  const copy = () => {
    // It selects its text when it gets the focus.
    document.querySelector<HTMLElement>(".previewWindow")!.focus()
    // Fires the same event as the key for copying, so the listener in Preview fills the clipboard.
    // False means that the browser refused.
    if (document.execCommand("copy")) ioc("messages").success("Copied to the clipboard.")
    else ioc("messages").failure("It couldn't be copied.")
  }
  return (
    <button type="button" className={cssClass(textButton)} onMouseDown={keepFocus} onClick={copy}>
      Copy
    </button>
  )
}

interface PreviewProps {
  isHtml: boolean
  data: string | undefined
  /** For programs that take no formatted text. */
  writePlainText(): string
}

function Preview({ isHtml, data, writePlainText }: PreviewProps) {
  // One ref serves both elements. Which one is there depends on `isHtml`, so ask that before using
  // `value` or a selection method of the textarea.
  const element = useRef<HTMLDivElement & HTMLTextAreaElement>(null)
  const selectAll = () => {
    const preview = element.current!
    if (isHtml) selectNodeContents(preview)
    else preview.setSelectionRange(0, preview.value.length, "backward")
  }
  const isAllSelected = () => {
    const preview = element.current!
    // Selecting the contents of a node puts both ends on the node itself, while a selection
    // dragged by the user normally ends in texts within it.
    if (isHtml) return getSelection()?.anchorNode === preview && getSelection()?.focusNode === preview
    return preview.selectionStart === 0 && preview.selectionEnd === preview.value.length
  }
  const isDialogFocused = () => element.current!.closest("[role=dialog]")?.contains(document.activeElement)
  const selectFromTop = () => {
    selectAll()
    element.current!.scrollTop = 0
  }

  // The parts still to come, or undefined when all are drawn; `drawMore` then does nothing.
  // Drawing changes the page directly, so no state is needed.
  const undrawn = useRef<Iterator<void>>(undefined)
  const drawMore = () => {
    if (undrawn.current?.next().done) undrawn.current = undefined
  }
  useEffect(() => {
    if (data === undefined) return
    const preview = element.current!
    undrawn.current = isHtml ? drawEntries(preview, data) : drawText(preview, data)
    // A generator does nothing until it is first asked: this draws the first part.
    drawMore()
    // The user may have closed the dialog meanwhile, and be writing again.
    if (!isDialogFocused()) return
    preview.focus({ preventScroll: true })
    // Focusing does this too, but not if the preview had the focus already.
    selectFromTop()
  }, [data])
  const onScroll = () => {
    const { scrollTop, clientHeight, scrollHeight } = element.current!
    // Goes on once no more than one height of the preview is left below the visible part. With a
    // height of 400 and 5000 drawn, that is from a `scrollTop` of 4200.
    if (scrollTop + 2 * clientHeight < scrollHeight) return
    // Must be asked before drawing: 50,000 of 50,000 characters selected are all, but of 100,000
    // they no longer are.
    const wasAllSelected = isAllSelected()
    drawMore()
    if (wasAllSelected) selectAll()
  }

  // The key for copying means the whole list wherever the focus is in the dialog, unless a text is selected.
  const copy = useEffectEvent((event: ClipboardEvent) => {
    if (data === undefined || !event.clipboardData || !isDialogFocused()) return
    const preview = element.current!
    // The selection within a textarea has to be read from the field; `getSelection` doesn't give
    // its range.
    const isInField = !isHtml && document.activeElement === preview
    const isNothingSelected = isInField
      ? preview.selectionStart === preview.selectionEnd
      : getSelection()?.isCollapsed !== false
    // A single selected word is left to the browser. An unfocused textarea may still be fully
    // selected inside, which must not count when the user has selected other text in the dialog.
    if (!isNothingSelected && !((isInField || isHtml) && isAllSelected())) return
    // The browser would copy only what is drawn, in the look of this page and without the levels.
    event.preventDefault()
    if (isHtml) event.clipboardData.setData("text/html", withStyles(`<div>${data}</div>`))
    // The program that pastes picks the form it can take. Formats other than HTML go as plain text
    // only, OPML included.
    event.clipboardData.setData("text/plain", isHtml ? writePlainText() : data)
  })
  useEffect(() => {
    // On the document, since the focus may be on a radio button. The effect event reads the
    // current `data`, so the listener needn't be replaced.
    document.addEventListener("copy", copy)
    return () => document.removeEventListener("copy", copy)
  }, [])

  // React doesn't tell of what an emoji picker is about to insert.
  useEffect(() => element.current!.addEventListener("beforeinput", prevent), [isHtml])

  const shared = {
    ref: element,
    "aria-label": "Exported list",
    // The focus is for the selection only: a soft keyboard would cover half of the dialog.
    inputMode: "none",
    onFocus: selectFromTop,
    onScroll,
    onKeyDown: stopEditingKeys,
    // Only handlers further up miss the press; the browser still selects with the mouse.
    onMouseDown: (event: MouseEvent) => event.stopPropagation(),
  } as const
  if (!isHtml) return <textarea {...shared} readOnly className={cssClass(textLook, "previewWindow")} />
  // Has no children for React, because `drawEntries` fills it. Being editable, it needs its keys,
  // cut, paste, drop and `beforeinput` cancelled, which `readOnly` does for the textarea.
  return (
    <div
      {...shared}
      role="textbox"
      aria-multiline
      aria-readonly
      tabIndex={0}
      className={cssClass(htmlLook, "previewWindow")}
      contentEditable={data !== undefined}
      spellCheck={false}
      translate="no"
      onCut={prevent}
      onPaste={prevent}
      onDrop={prevent}
    />
  )
}

const ENTRIES_AT_ONCE = 500
const CHARACTERS_AT_ONCE = 50_000

/** In parts: to lay out a whole outline takes the browser seconds. */
function* drawEntries(preview: HTMLElement, html: string) {
  const template = document.createElement("template")
  template.innerHTML = html
  // The page's own rules for these classes follow its theme.
  for (const [name, style] of EXPORTED_COLORS)
    for (const element of template.content.querySelectorAll(`.${name}`)) element.setAttribute("style", style)
  // Parents are noted before anything is removed. Document order puts an entry before those nested
  // in it, so each returns to a list that is already back, and siblings keep their order. Of 1200
  // entries, 500 are drawn first, then 500, then 200.
  const later = [...template.content.querySelectorAll("li")]
    .slice(ENTRIES_AT_ONCE)
    .map(entry => ({ entry, list: entry.parentNode! }))
  for (const { entry } of later) entry.remove()
  preview.replaceChildren(template.content)
  while (later.length) {
    yield
    for (const { entry, list } of later.splice(0, ENTRIES_AT_ONCE)) list.appendChild(entry)
  }
}

function* drawText(preview: HTMLTextAreaElement, text: string) {
  let drawn = CHARACTERS_AT_ONCE
  preview.value = text.slice(0, drawn)
  while (drawn < text.length) {
    yield
    // For each part the browser lays out the whole text again. Doubling it each time keeps the parts few.
    const { length } = preview.value
    // With 180,000 characters the parts end at 50,000, 100,000 and 180,000. The place to insert
    // comes from the field's own value, which may be shorter than `drawn` as a textarea turns each
    // CRLF into one character. "preserve" leaves the selection alone.
    preview.setRangeText(text.slice(drawn, 2 * drawn), length, length, "preserve")
    drawn *= 2
  }
}

const prevent = (event: Event | SyntheticEvent) => event.preventDefault()

/** Tab leads on to the formats. */
function stopEditingKeys(event: KeyboardEvent) {
  // The key code stands for the C key even where the keyboard layout gives it another letter.
  const copies = (event.ctrlKey || event.metaKey) && event.keyCode === 67
  if (copies || event.key === "Escape" || event.key === "Tab") return
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Fixed light colors: the preview shows the exported look, whatever the theme of the page.
 */
const previewLook: StyleRecord = {
  display: "block",
  boxSizing: "border-box",
  width: "100%",
  height: "50vh",
  maxHeight: 468,
  overflow: "auto",
  padding: 12,
  border: `1px solid ${COLOR_GRAY_6}`,
  outline: "none",
  background: "white",
  color: COLOR_GRAY_1,
  colorScheme: "light",
  lineHeight: "20px",
}

const textLook: StyleRecord = {
  ...previewLook,
  resize: "none",
  whiteSpace: "pre",
  fontFamily: 'Consolas, Monaco, "Lucida Console", "Andale Mono", monospace',
  fontSize: 12,
}

/**
 * The rules under "&" are for the outermost element, so they join the preview's own; the others
 * apply to what is inside it.
 */
const { "&": exportLook, ...innerLooks } = EXPORT_STYLES
/**
 * Later entries win, so the font size and line height after `exportLook` hold whatever it sets.
 */
const htmlLook: StyleRecord = {
  ...previewLook,
  ...exportLook,
  fontSize: 14,
  lineHeight: "20px",
  ...innerLooks,
  a: { color: "LinkText", textDecoration: "underline" },
}
