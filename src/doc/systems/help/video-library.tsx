/*
 * Shows one entry of a list in full, with a player if it has a recording, and below it a button
 * for each entry. Playing a video adds its id to a history kept in local storage; that history
 * decides which names are struck out, where the library starts and what "Next Video" leads to. A
 * choice, by click or by that button, goes through `choose`, which swaps the entry and mounts a
 * new player that starts by itself.
 */
import { type ReactNode, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { DialogTitle } from "../../../org/kit/layers/dialog-text"
import { recordingPath, VideoPlayer } from "../../../org/kit/primitives/video-player"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { localStore } from "../../../org/storage/local-store"

export interface Book {
  name: string
  slug: string
  /** The name of a recording. */
  videoId?: string
}

interface Props<Entry extends Book> {
  books: Entry[]
  listTitle: string
  /** More to show of the current entry. */
  renderBook?(book: Entry): ReactNode
  /**
   * Called for a click in the list, before the entry changes. The entry shown at the start and the
   * step to the next video don't call it.
   */
  onBookSelect?(book: Entry): void
}

/** One entry in full, and the list of all. It remembers which videos were watched, and starts on one that wasn't. */
export function VideoLibrary<Entry extends Book>({ books, listTitle, renderBook, onBookSelect }: Props<Entry>) {
  const theme = useTheme()
  const top = useRef<HTMLDivElement>(null)
  const [history, setHistory] = useState(readHistory)
  const isWatched = ({ videoId }: Book) => videoId !== undefined && history.includes(videoId)
  // Searches from the top of the list, not from the current entry: after "Zooming" alone, the next
  // is "Indenting". When all have been watched, or no entry has a video, it falls back to the
  // first entry, which is undefined for an empty list.
  const firstUnwatched = () => books.find(book => book.videoId && !isWatched(book)) ?? books[0]
  // Passed as a function, so React calls it once, on mounting. A history that grows later doesn't
  // move the user off the current video.
  const [current, setCurrent] = useState(firstUnwatched)
  const [showsNext, setShowsNext] = useState(false)
  // Each choice gets a new player, so that the video that has just ended can be chosen again.
  const [choices, setChoices] = useState(0)
  // Has to stay below the hooks, which React needs in the same order at each render.
  if (!current) return null
  const { name, videoId } = current

  function choose(book: Entry | undefined) {
    setCurrent(book)
    setShowsNext(false)
    // Serves as the player's key, and above zero it turns on autoplay.
    setChoices(choices + 1)
    top.current?.scrollIntoView({ block: "nearest" })
  }

  function notePlaying() {
    // `videoId` is set whenever this runs, since the player is drawn only with one. An id may
    // occur more than once in the history, which `includes` doesn't mind.
    const longer = [...history, videoId!]
    setHistory(longer)
    setShowsNext(false)
    if (localStore.localStorageSupported()) localStore.write(HISTORY_KEY, JSON.stringify(longer))
    trackAppEvent("Onboarding Video Library: Played video", { name })
    ioc.maybe("ga")?.push(["page view", `/virtual/how_to/video/play/${videoId}`])
  }

  function playNext() {
    trackAppEvent("Onboarding Video Library: Clicked next video")
    // The video that has ended is already in the history, noted when it began to play, so it isn't
    // picked again while another is left.
    choose(firstUnwatched())
  }

  return (
    <>
      <div ref={top}>
        <DialogTitle style={{ marginBottom: 6 }}>{name}</DialogTitle>
        {videoId && (
          <div className={cssClass({ ...screenLook, boxShadow: `0 0 0 1px ${theme.dialogBorder}` })}>
            <VideoPlayer
              key={choices}
              src={recordingPath(videoId)}
              label={name}
              autoPlay={choices > 0}
              onPlaying={notePlaying}
              onEnd={() => setShowsNext(true)}
            />
            {showsNext && (
              <div className={cssClass(overlayLook)}>
                <Button large buttonStyle={ButtonStyle.Primary} onClick={playNext}>
                  Next Video ›
                </Button>
              </div>
            )}
          </div>
        )}
        {renderBook?.(current)}
      </div>
      <h2 className={cssClass({ margin: "16px 0 8px", fontSize: 14, fontWeight: "bold" })}>{listTitle}</h2>
      <div className={cssClass({ display: "flex", flexWrap: "wrap", gap: 4 })}>
        {books.map(book => (
          <Button
            key={book.slug}
            buttonStyle={book === current || isWatched(book) ? ButtonStyle.Secondary : ButtonStyle.Standard}
            extraClassName={`book-${book.slug}`}
            aria-current={book === current}
            href={book.videoId && `#${book.videoId}`}
            onMouseDown={keepFocus}
            onClick={event => {
              // The `href` makes the entry a link, but following it would change the location.
              event.preventDefault()
              onBookSelect?.(book)
              choose(book)
            }}
          >
            {isWatched(book) ? <s style={{ textDecoration: "line-through" }}>{book.name}</s> : book.name}
          </Button>
        ))}
      </div>
    </>
  )
}

/**
 * `relative` makes this the frame that the overlay's `inset: 0` fills.
 */
const screenLook = {
  position: "relative",
  width: 500,
  maxWidth: "100%",
  borderRadius: 4,
  overflow: "hidden",
}
const overlayLook = {
  position: "absolute",
  inset: 0,
  display: "grid",
  placeItems: "center",
  background: "rgba(0, 0, 0, 0.5)",
}

const HISTORY_KEY = "videoLibraryHistory"

function readHistory(): unknown[] {
  const stored = localStore.localStorageSupported() ? localStore.read(HISTORY_KEY) : null
  // Nothing stored yet, or no storage at all. In the latter case the history lasts only as long as
  // the component.
  if (stored === null) return []
  try {
    const history: unknown = JSON.parse(stored)
    // Only the outer form is checked, hence `unknown[]`. Text such as `{}` parses but is no list;
    // it falls through and is removed, so that it isn't met again.
    if (Array.isArray(history)) return history
  } catch {
    // Removed like any other text that is no list.
  }
  localStore.remove(HISTORY_KEY)
  return []
}
