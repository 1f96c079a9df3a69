import {
  type CSSProperties,
  type HTMLAttributes,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react"
import { flushSync } from "react-dom"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { listen } from "../../org/platform/listen"
import type { Size } from "../../org/util/size"
import { type Attachment, PREVIEW_STEP } from "./attachment"

interface Props extends Omit<HTMLAttributes<HTMLDivElement>, "style"> {
  for: Attachment
  /** The picture's own size. */
  size: Size
  /** How wide the box is where there is room. The height follows. */
  width: CSSProperties["width"]
}

/**
 * A picture in a box that has its final size from the start, so that nothing jumps when it arrives. It is asked for only
 * once the box is near the window.
 */
export function PreviewLoader({ for: attachment, size, width, className, children, ...attributes }: Props) {
  const theme = useTheme()
  const redraw = useRedraw()
  const box = useRef<HTMLDivElement>(null)
  const steps = useWidthInSteps(box, size)
  const { objectFolder } = attachment.metadata
  const localPreview = attachment.uploading?.preview

  useEffect(() => {
    if (steps) loadPreview(attachment, pixelsOf(box.current!, size)).then(redraw)
  }, [attachment.id, objectFolder, localPreview, steps])

  useLayoutEffect(() => {
    const element = box.current!
    const loadForPrinting = () => {
      if (element.querySelector("img")?.complete || element.querySelector("iframe.done")) return []
      return loadPreview(attachment, pixelsOf(element, size)).then(() => {
        flushSync(redraw)
        const frame = element.querySelector("iframe.begun")
        return frame ? new Promise(resolve => listen(frame, { load: resolve })) : element.querySelector("img")?.decode()
      })
    }
    shownLoaders.add(loadForPrinting)
    return () => void shownLoaders.delete(loadForPrinting)
  })

  const src = (steps && localPreview) || cachedPreview(attachment)
  return (
    <div
      {...attributes}
      ref={box}
      className={cssClass({ position: "relative", maxWidth: "100%", flex: "none" }, className)}
      style={{ width, aspectRatio: `${size.width} / ${size.height}` }}
    >
      <div className={cssClass({ ...imageBox, background: theme.gray7 }, "image--graybox")}>
        {src?.startsWith("data:") ? (
          <Drawing key={src} data={src} title={attachment.desc} />
        ) : (
          src && <img src={src} alt={attachment.desc} draggable={false} />
        )}
      </div>
      {children}
    </div>
  )
}

const imageBox = {
  position: "absolute",
  inset: 0,
  overflow: "hidden",
  borderRadius: "inherit",
  "> img, > iframe": { display: "block", width: "100%", height: "100%", border: 0 },
  // The box gets the clicks.
  "> iframe": { pointerEvents: "none" },
} as const

/** In milliseconds. A hostile drawing never ends, and fills the memory. */
const LONGEST_DRAWING = 10_000

/** A frame without rights has a process of its own, so the page goes on whatever the drawing does to that one. */
function Drawing({ data, title }: { data: string; title: string }) {
  const [state, setState] = useState<"begun" | "done" | "stopped">("begun")
  useEffect(() => {
    const timer = setTimeout(() => setState(state => (state === "begun" ? "stopped" : state)), LONGEST_DRAWING)
    return () => clearTimeout(timer)
  }, [])
  if (state === "stopped") return null
  const page = `<!doctype html><body style="margin:0"><img src="${data}" style="display:block;width:100vw;height:100vh">`
  return (
    <iframe sandbox="" srcDoc={page} title={title} tabIndex={-1} className={state} onLoad={() => setState("done")} />
  )
}

const shownLoaders = new Set<() => Promise<unknown> | never[]>()

/** Loads the pictures of all rows that are drawn, however far from the window. */
export function loadAllPreviews(): Promise<unknown>[] {
  return [...shownLoaders].flatMap(load => load())
}

/** By item id, so that a row which is drawn again shows its picture at once. No folder: from an upload of this page. */
const previewImageCache = new Map<string, { folder: string; src: string }>()

function cachedPreview({ id, metadata }: Attachment): string | undefined {
  const cached = previewImageCache.get(id)
  return cached && (!cached.folder || cached.folder === metadata.objectFolder) ? cached.src : undefined
}

/** A failure leaves the grey box or the former picture. `preview` has reported it. */
async function loadPreview(attachment: Attachment, pixels: Size): Promise<void> {
  const folder = attachment.metadata.objectFolder
  const src = await attachment.preview(pixels).catch(() => undefined)
  if (!src) return
  const former = previewImageCache.get(attachment.id)
  if (former && !former.folder && former.src !== src) URL.revokeObjectURL(former.src)
  previewImageCache.set(attachment.id, { folder, src })
}

/** The picture in as many pixels as the screen has in its box. */
function pixelsOf(box: HTMLElement, size: Size): Size {
  return size.fit({ width: Math.max(1, box.offsetWidth) * Math.min(2, devicePixelRatio) })
}

const NEAR = "600px"

/** The preview size that the box needs, as text; nothing until it has come near the window. */
function useWidthInSteps(box: RefObject<HTMLElement | null>, size: Size): string | undefined {
  const [steps, setSteps] = useState<string>()
  useEffect(() => {
    const element = box.current!
    const resizing = new ResizeObserver(() => setSteps(String(pixelsOf(element, size).ceil(PREVIEW_STEP))))
    const approach = new IntersectionObserver(
      entries => (entries.at(-1)!.isIntersecting ? resizing.observe(element) : resizing.disconnect()),
      { rootMargin: NEAR },
    )
    approach.observe(element)
    return () => {
      approach.disconnect()
      resizing.disconnect()
    }
  }, [box, size.width, size.height])
  return steps
}
