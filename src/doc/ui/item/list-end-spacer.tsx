const ROOM_BELOW = 180

interface Props {
  /** The height, or width, of what isn't drawn. */
  spaceAfter?: number
  horizontal?: boolean
  print?: boolean
  onClick?(): void
}

/** Stands in for the rows that aren't drawn, so that the scroll bar tells the truth. */
export function ListEndSpacer({ spaceAfter, horizontal = false, print, onClick }: Props) {
  if (!spaceAfter || print) return null
  const size = horizontal ? { width: spaceAfter } : { height: ROOM_BELOW + spaceAfter }
  // The keyboard reaches the last row by its arrows
  return (
    <div
      className="listEndSpacer"
      style={{ flexGrow: 1, flexShrink: 0, overflowAnchor: "none", ...size }}
      onClick={onClick}
    />
  )
}
