/*
 * Renders one tooltip at the position held by the model it is given, and nothing while that
 * position is unset. Being an observer, it renders again when the position or content it read
 * changes. Each new position gives the popup a fresh anchor and puts new listeners on the
 * document, which end in `tooltip.hide`.
 */
import { observer } from "mobx-react-lite"
import { useEffect, useMemo } from "react"
import { HoverTooltip } from "../kit/primitives/hover-tooltip"
import { RecordBoundary } from "../kit/primitives/record-boundary"
import { important } from "../kit/style/css-class"
import { useTheme } from "../kit/style/theme-context"
import { units } from "../kit/style/units"
import { platformFlags } from "../platform/flags"
import { listen } from "../platform/listen"
import type { PositionableTooltip } from "./positionable-tooltip"

/** Draws the tooltip, and takes it away with the user's next move outside it. */
export const TooltipHost = observer(function TooltipHostView({ tooltip }: { tooltip: PositionableTooltip }) {
  const theme = useTheme()
  const { position, content } = tooltip

  useEffect(() => {
    if (!position) return
    const dismiss = (event: Event) => {
      // Wheel, key or press inside the popup leaves it open. The class name is the one passed to
      // `HoverTooltip` below, so both must change together.
      if (event.target instanceof Element && event.target.closest(".positionableTooltip")) return
      // Stopping first means one gesture hides once, even when a touchstart is followed by a
      // mousedown.
      stop()
      tooltip.hide()
    }
    const moves = { wheel: dismiss, keydown: dismiss, mousedown: dismiss, touchstart: dismiss }
    // Capturing on the document sees the event before an element further down can stop it.
    const stop = listen(document, moves, { capture: true, passive: true })
    return stop
  }, [position, tooltip])

  // An anchor without width or height: with zero offset and "bottom-start", the popup's top left
  // corner lands on the point itself.
  const anchor = useMemo(() => {
    const [x, y] = position ?? [0, 0]
    return { getBoundingClientRect: () => new DOMRect(x, y, 0, 0) }
  }, [position])

  // This has to stay below the hooks, which must run in the same order on every render.
  if (!position) return null
  return (
    <RecordBoundary record={position} withdraw={tooltip.hide}>
      <HoverTooltip
        visible
        interactive
        reference={anchor}
        placement="bottom-start"
        offset={[0, 0]}
        content={content}
        className="positionableTooltip"
        style={{
          zIndex: 99,
          background: important(theme.gray8),
          color: important(theme.gray3),
          fontSize: important("12px"),
          border: `1px solid ${theme.gray5}`,
          boxShadow: "0px 2px 20px rgba(0, 0, 0, 0.12)",
          borderRadius: 2,
          padding: platformFlags.mobileLayout ? units(1) : `${units(0.5)}px ${units(1)}px`,
        }}
      />
    </RecordBoundary>
  )
})
