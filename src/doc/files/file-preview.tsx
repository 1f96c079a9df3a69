/*
 * Draws an item's file below its name: a picture where a usable size is stored, otherwise a
 * download button. The stored width, the settings and the zoom give the width of the picture.
 * Dragging the handle changes only the style of the box, and the end of the drag writes the size
 * into the item's metadata, from which the next drawing takes it. Upload progress is read from the
 * attachment at each drawing, so it moves on the screen because the upload has its items redrawn.
 */
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useRef } from "react"
import { focusItemNameEnd } from "../../editor/caret"
import { uiDecorators } from "../../metal/registries"
import { Button } from "../../org/kit/controls/button"
import { IconButton } from "../../org/kit/controls/icon-button"
import { keepFocus } from "../../org/kit/controls/keep-focus"
import { cssClass, cssKeyframes } from "../../org/kit/style/css-class"
import { focusRing } from "../../org/kit/style/focus-ring"
import type { Theme } from "../../org/kit/style/theme"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { Size } from "../../org/util/size"
import type { Item } from "../classes/item"
import { nameContent, type Row } from "../screen/rows"
import { changeOutline } from "../undo/change-outline"
import type { Attachment } from "./attachment"
import { S3FileMetadata } from "./file-metadata"
import type { FileUpload } from "./file-upload"
import { AttachmentMenu, download, openImageViewer } from "./image-viewer"
import { PreviewLoader } from "./preview-loader"

interface PreviewProps {
  item: Item
  attachment: Attachment
}

declare module "../../metal/keys" {
  interface SlotProps {
    "plugin:files:preview": PreviewProps
  }
}

/** The line below an item's name that shows its file. */
export function FilePreviewPiece(props: PreviewProps) {
  return (
    <div className={cssClass(ownLine, "file-preview belowName")}>
      {uiDecorators("plugin:files:preview", null, props)}
    </div>
  )
}

/** Its name alone would look like a file that is there. */
export function AwaitedFile({ item }: { item: Item }) {
  const { awaited, fileName } = S3FileMetadata.for(item)
  if (!awaited || !fileName) return null
  return <i className={cssClass(ownLine, "belowName")}>“{fileName}” isn’t uploaded.</i>
}

/**
 * In a wrapping flex row the full basis, which may not shrink, forces a line of its own.
 * `minWidth: 0` lets the piece stay narrower than its content.
 */
const ownLine = {
  flex: "0 0 100%",
  minWidth: 0,
  boxSizing: "border-box",
  fontWeight: "normal",
  userSelect: "none",
} as const

export function drawPreview(props: PreviewProps) {
  // Also undefined for a picture whose stored sides are missing or out of range, which therefore
  // gets the download button.
  const size = props.attachment.imageSize
  return size ? <InlineImagePreview {...props} size={size} /> : <FileDownloadPiece {...props} />
}

/** For the name of an item with a picture. Without text the picture stands in its place, and blinks for the caret. */
export function imageNameClass(item: Item): string {
  return item.name === "" ? cssClass(withoutText, "name--with-image") : "name--with-image"
}

// Typing doesn't draw the row, so it is the element that must be empty.
const EMPTY = ".content:is(:empty, :has(> :only-child:empty))"
/**
 * The class is given when the row is drawn, but the selector follows the element: with the first
 * typed character it stops matching, and the name regains its height without a new drawing.
 */
const withoutText = { [`&& > ${EMPTY}`]: { height: 2, minHeight: 0, opacity: 0 } }

function FileDownloadPiece({ attachment }: PreviewProps) {
  // While an upload runs, the button is disabled, because the service hasn't got the whole file
  // yet.
  const { uploading, name } = attachment
  return (
    <div className={cssClass(downloadLine)}>
      <Button
        disabled={Boolean(uploading)}
        aria-label={`Download ${name}`}
        onMouseDown={keepFocus}
        onClick={() => download(attachment)}
      >
        Download
      </Button>
      <UploadProgress upload={uploading} />
    </div>
  )
}

const downloadLine = {
  display: "flex",
  alignItems: "center",
  gap: 8,
  margin: "4px 0",
  "@media print": { display: "none" },
} as const

function InlineImagePreview({ item, attachment, size }: PreviewProps & { size: Size }) {
  const theme = useTheme()
  const isSmall = useAppStateSelector(state => state?.settings.display_image_previews_as_thumbnails)
  const isZoomed = useAppStateSelector(state => state?.currentItem?.id === item.id)
  const { mobileLayout } = platformFlags
  const chosen = mobileLayout ? undefined : attachment.metadata.explicitSize?.width
  // Never wider than the picture itself. A picture of 1000 pixels gets 600, or 200 as a thumbnail;
  // with a chosen width of 800 it gets 800 in either case, and zoomed in its full 1000. One of 150
  // pixels stays at 150.
  const width = isZoomed ? size.width : Math.min(size.width, chosen ?? (isSmall ? 200 : 600))

  /** The first press puts the caret into the name, the second opens the viewer. */
  const press = (event: MouseEvent) => {
    if (event.button !== 0 || !(event.target as Element).closest(".image--graybox")) return
    // Otherwise the browser's own handling of the press could take the focus from the name again,
    // and the second press wouldn't find the caret there.
    event.preventDefault()
    event.stopPropagation()
    const row = event.currentTarget.closest<Row>(".project")
    // Outside the mobile layout, a name that can't be edited takes no caret, so the first press
    // already opens the viewer.
    const name = nameContent(row)
    // On a touch screen there is no viewer, and a name becomes editable only by taking the caret.
    const takesCaret = mobileLayout ? !attachment.readonly : name !== document.activeElement && name?.isContentEditable
    if (takesCaret) focusItemNameEnd(row)
    else openImageViewer(attachment)
  }

  // The handle is left out where a chosen width would have no effect: zoomed in, and in the mobile
  // layout.
  return (
    <div className={cssClass({ margin: `7px ${mobileLayout ? 30 : 0}px 4px 0` })}>
      <PreviewLoader
        for={attachment}
        size={size}
        width={width}
        className={cssClass(frameLook(theme), "image-viewer")}
        onMouseDown={press}
      >
        {!attachment.readonly && !isZoomed && !mobileLayout && (
          <ResizeHandle attachment={attachment} size={size} width={width} />
        )}
        <UploadProgress upload={attachment.uploading} />
        <div className="imageMenu">
          <AttachmentMenu
            attachment={attachment}
            options={["fullScreen", "original", "download", "delete", "settings"]}
          />
        </div>
      </PreviewLoader>
    </div>
  )
}

function frameLook(theme: Theme) {
  // With no last key frame given, the blinking ends at the border's own line colour. The two steps
  // show no shade between. Each run of 0.55 s has two halves and the next goes backwards, so text,
  // line, line, text makes either colour last 0.55 s at a time.
  const blink = cssKeyframes({ "0%": { borderLeftColor: theme.defaultFontColor } })
  // The menu and the handle are hidden by opacity alone, so the keyboard can still reach them;
  // focus within them or an open menu then shows them without the mouse.
  return {
    borderRadius: 3,
    cursor: "pointer",
    // Over the picture, so that its box has exactly the picture's proportions.
    "&::after": {
      content: "''",
      position: "absolute",
      inset: 0,
      border: `1px solid ${theme.lineColor}`,
      borderRadius: "inherit",
      pointerEvents: "none",
    },
    ".name--focused &": { cursor: "zoom-in" },
    [`.name--focused > ${EMPTY} ~ * &::after`]: {
      borderLeftWidth: 2,
      animation: `${blink} 0.55s steps(2, jump-none) infinite alternate`,
    },
    "> .imageMenu": { position: "absolute", top: 8, right: 8, zIndex: 1 },
    "> .uploadProgress": { position: "absolute", right: 8, bottom: 8, maxWidth: "calc(100% - 16px)" },
    "> .imageMenu, > .resizeHandle": { opacity: 0, "@media print": { display: "none" } },
    "&:hover > :is(.imageMenu, .resizeHandle), > :is(:focus-within, :has(> [aria-expanded=true]))": { opacity: 1 },
  } as const
}

const MIN_WIDTH = 120
const MIN_HEIGHT = 96
const KEY_STEPS: Record<string, number> = { ArrowLeft: -20, ArrowRight: 20 }

/** The strip at a picture's right edge. While it is dragged only the element changes; the size is stored at the end. */
function ResizeHandle({ attachment, size, width }: { attachment: Attachment; size: Size; width: number }) {
  // A ref, so that moving the pointer draws nothing anew. `last` stays unset until the pointer has
  // moved sideways, which is how a mere click stores no size.
  const drag = useRef<{ x: number; width: number; last?: Size }>(undefined)
  // The handle has to remain a direct child of the box whose width it changes.
  const boxOf = ({ currentTarget }: { currentTarget: Element }) => currentTarget.parentElement!
  const limited = (box: HTMLElement, wanted: number) => {
    // The width at which both minimums hold. At 1600 by 800 the aspect is 2, so 192 wins over 120
    // and the height is 96; at 400 by 800 it is 120, with a height of 240.
    const least = Math.max(MIN_WIDTH, MIN_HEIGHT * size.aspect)
    // The upper bounds are applied last and so win over the minimum: a picture 100 pixels wide
    // stays at 100.
    const result = Math.min(Math.max(wanted, least), size.width, box.parentElement!.clientWidth)
    return new Size(result, result / size.aspect)
  }
  const store = (chosen: Size) => changeOutline(() => attachment.metadata.resize(chosen))

  const begin = (event: PointerEvent) => {
    if (event.button !== 0) return
    // No mouse events follow, so the page starts no selection.
    event.preventDefault()
    // Moves outside the narrow strip still arrive here, and the loss of the capture ends the drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    // Measured, since the box may be shown narrower than the `width` it was given.
    drag.current = { x: event.clientX, width: boxOf(event).getBoundingClientRect().width }
  }
  const move = (event: PointerEvent) => {
    const { current } = drag
    if (!current || (!current.last && event.clientX === current.x)) return
    // Reckoned from the start of the drag, so rounding or limits don't add up: begun at x 500 with
    // a width of 300, the pointer at 540 gives 340.
    current.last = limited(boxOf(event), current.width + event.clientX - current.x)
    boxOf(event).style.width = `${current.last.width}px`
  }
  // The capture is lost on release and on cancellation alike, so both store the last size.
  // Clearing the ref makes later moves without a press do nothing.
  const end = () => {
    if (drag.current?.last) store(drag.current.last)
    drag.current = undefined
  }
  const step = (event: KeyboardEvent) => {
    const change = KEY_STEPS[event.key]
    // Keys other than the two arrows go on to the handlers further up.
    if (!change) return
    event.preventDefault()
    event.stopPropagation()
    // Unlike a drag, each key press is stored at once: from 600, the left arrow gives 580.
    store(limited(boxOf(event), boxOf(event).getBoundingClientRect().width + change))
  }

  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Image width"
      aria-valuenow={Math.round(width)}
      aria-valuemax={size.width}
      className={cssClass(handleLook, "resizeHandle")}
      onPointerDown={begin}
      onPointerMove={move}
      onLostPointerCapture={end}
      onMouseDown={keepFocus}
      onKeyDown={step}
    />
  )
}

/**
 * The strip reaches 4 pixels beyond the picture and 11 into it; the visible bar lies 5 to 9 pixels
 * inside the edge. Without `touchAction` the browser could take a touch drag for scrolling and
 * cancel it.
 */
const handleLook = {
  position: "absolute",
  top: 0,
  right: -4,
  bottom: 0,
  width: 15,
  cursor: "ew-resize",
  touchAction: "none",
  ...focusRing,
  "&::before": {
    content: "''",
    position: "absolute",
    inset: "0 auto 0 2px",
    width: 4,
    height: "min(40px, 50%)",
    margin: "auto 0",
    borderRadius: 3,
    background: "rgba(0, 0, 0, 0.6)",
    boxShadow: "0 0 0 1px rgba(255, 255, 255, 0.9)",
  },
} as const

/**
 * Between two attempts an upload has no transfer, so "Preparing..." comes back. The cancel button
 * is missing then, as `abort` acts only on a transfer.
 */
function UploadProgress({ upload }: { upload: FileUpload | undefined }) {
  if (!upload) return null
  return (
    <div className={cssClass(progressLook, "uploadProgress")}>
      {upload.started ? (
        <>
          <div role="progressbar" aria-label="Upload" aria-valuenow={upload.progress}>
            <div style={{ width: `${upload.progress}%` }} />
          </div>
          <IconButton
            icon="times"
            size={20}
            label="Cancel upload"
            style={{ "&:hover": { background: "rgba(255, 255, 255, 0.25)" } }}
            onClick={() => upload.abort()}
          />
        </>
      ) : (
        <i>Preparing...</i>
      )}
    </div>
  )
}

/**
 * The colours are fixed instead of the theme's, because the piece may lie over a picture.
 */
const progressLook = {
  display: "flex",
  alignItems: "center",
  gap: 6,
  boxSizing: "border-box",
  width: 200,
  minWidth: 0,
  height: 24,
  padding: "0 2px 0 12px",
  borderRadius: 12,
  background: "rgba(0, 0, 0, 0.75)",
  color: "#fff",
  fontSize: 12,
  cursor: "default",
  "> [role=progressbar]": { flex: 1, height: 4, borderRadius: 2, background: "rgba(255, 255, 255, 0.3)" },
  "> [role=progressbar] > div": { height: "100%", borderRadius: 2, background: "#fff", transition: "width 0.2s" },
} as const
