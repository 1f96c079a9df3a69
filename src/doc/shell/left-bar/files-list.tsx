import { observer } from "mobx-react-lite"
import { type ComponentType, type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react"
import { ioc, uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { useTheme } from "../../../org/kit/style/theme-context"
import { useAppState } from "../../../org/state/react-bindings"
import { Location } from "../../commands/location"
import { dndUIState } from "../../ui/drag/drag-state"
import { flattenLeftBarRows, type LeftBarRowRecord } from "./flatten-rows"
import { LeftBarRow, NewNodeRow, rowsClass } from "./row"

declare module "../../../metal/keys" {
  interface SlotProps {
    /** Asked for every row whenever the bar renders. */
    "left-bar:location:before": { location: Location; pieces: (() => ReactNode)[] }
  }
}

export interface FilesListProps {
  /** Read again with every render, and only as far as rows are shown. */
  locations: Iterable<Location>
  context: string[]
  /** Shown at the right end of the row under the pointer. */
  RightHoverContent?: ComponentType<{ location: Location; depth: number }>
  /** The list's own locations can't be dragged, and items can only be dropped into them. */
  disableRootMoves?: boolean
  endOfSection?: ReactNode
}

/** A tree of pages. */
export const FilesList = observer(function PageTree(props: FilesListProps) {
  const { locations, context, RightHoverContent, disableRootMoves = false, endOfSection } = props
  // Zooming, hiding completed items and `rerender` all change the state.
  useAppState()
  const theme = useTheme()
  const [limit, list] = useRowLimit()
  const { movingItem } = dndUIState
  const currentId = Location.current?.uniqueId

  const draw = (row: LeftBarRowRecord) => {
    const { location, item, depth } = row
    const key = row.context.join(".") + location.uniqueId
    if (!row.isLocation) return <NewNodeRow key={`NewNodeButton ${key}`} item={item} depth={depth} />
    const pageId = (item.isAddedSubtreePlaceholder() ? location.getCanonicalLocation() : location).uniqueId
    return (
      <LeftBarRow
        key={key}
        row={row}
        version={item.version}
        isHighlighted={
          movingItem ? movingItem.isAncestor(item) : pageId === currentId || location.uniqueId === currentId
        }
        refusesDrop={
          !!movingItem && !ioc("moving").isValidDropPosition([movingItem.projectReference], item.projectReference)
        }
        isFixed={disableRootMoves && depth === 0}
        before={uiDecorators("left-bar:location:before", drawPieces, { location, pieces: [] })}
        RightHoverContent={RightHoverContent}
      />
    )
  }
  return (
    <>
      <div ref={list} role="tree" aria-label="Pages" className={rowsClass(theme)} onKeyDown={walkByArrows}>
        {flattenLeftBarRows(locations, context, limit).map(draw)}
      </div>
      {endOfSection}
    </>
  )
})

const LEAST_ROW_HEIGHT = 32
const SPARE_ROWS = 100
/** Scrolling must not build the tree again for every row that comes into sight. */
const LEAST_CHANGE = 40

/** How many rows to render: those down to the bottom of what shows, and some more. */
function useRowLimit() {
  const [limit, setLimit] = useState(0)
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const scroller = list.current!.closest(".scroller")!
    const measure = () => {
      const room = scroller.getBoundingClientRect().bottom - list.current!.getBoundingClientRect().top
      const wanted = Math.ceil(Math.max(0, room) / LEAST_ROW_HEIGHT) + SPARE_ROWS
      setLimit(limit => (Math.abs(wanted - limit) > LEAST_CHANGE ? wanted : limit))
    }
    measure()
    const listeners = new AbortController()
    scroller.addEventListener("scroll", measure, { passive: true, signal: listeners.signal })
    window.addEventListener("resize", measure, { signal: listeners.signal })
    return () => listeners.abort()
  }, [])
  return [limit, list] as const
}

function walkByArrows(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return
  event.preventDefault()
  event.stopPropagation()
  const row = (event.target as Element).closest("[role=treeitem]")
  const next = event.key === "ArrowUp" ? row?.previousElementSibling : row?.nextElementSibling
  if (next instanceof HTMLElement) next.focus()
}
