import { useEffect } from "react"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { ShowHideTransition } from "../../../org/kit/primitives/show-hide-transition"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { TOUCH_BAR_HEIGHT, TOUCH_SEARCH_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { getTimeSinceLastSave } from "../../sync/exchange/all-trees"
import { leftBarOffset } from "../left-bar-offset"

/** Says that the service can't be reached, and since when nothing was sent, or why it refuses to save. */
export function OfflineNotice() {
  const theme = useTheme()
  const left = useAppStateSelector(leftBarOffset)
  const isShown = useAppStateSelector(
    state => Boolean(state?.isOffline) && !state?.mobileKeyboardShowingFor && !state?.searchFocused,
  )
  const refusal = useAppStateSelector(state => state?.refusal)
  const isSearching = useAppStateSelector(state => Boolean(state?.searchQuery))
  const { mobileLayout } = platformFlags
  const top = TOUCH_BAR_HEIGHT + (isSearching ? TOUCH_SEARCH_HEIGHT : 0)
  // Under a message, which has the same place and may hold a link.
  const belowTopBar = { top, bottom: "auto", zIndex: 1, padding: 4 }
  return (
    // A screen reader reads what comes into a region that it knows already.
    <div role="status">
      <ShowHideTransition visible={isShown}>
        {shown => (
          <div
            className={`offlineNotice ${cssClass({
              position: "fixed",
              left,
              right: 0,
              bottom: 0,
              zIndex: 2,
              padding: "8px 16px",
              textAlign: "center",
              fontFamily: SYSTEM_FONT.fontFamily,
              fontSize: SYSTEM_FONT.uiFontSize,
              backgroundColor: theme.gray7,
              borderTop: `1px solid ${theme.gray6}`,
              color: theme.gray2,
              transition: "transform 200ms",
              ...(mobileLayout && belowTopBar),
              "@media print": { display: "none" },
            })}`}
            style={{ transform: shown ? "none" : "translateY(-100%)" }}
          >
            {refusal ? (
              <>
                <b>Your changes aren't saved</b>. {refusal}
              </>
            ) : (
              <>
                <b>Offline</b>. Last saved: <LastSaved />
              </>
            )}
          </div>
        )}
      </ShowHideTransition>
    </div>
  )
}

const TICK = 10_000

function LastSaved() {
  const redraw = useRedraw()
  useEffect(() => {
    const timer = setInterval(redraw, TICK)
    return () => clearInterval(timer)
  }, [])
  // `off`, or a screen reader would read every change of the time.
  return <span aria-live="off">{getTimeSinceLastSave()}</span>
}
