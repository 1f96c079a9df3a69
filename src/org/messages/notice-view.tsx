/*
 * Draws a notice as a rounded bubble near the bottom edge, with an optional icon, the content and
 * a close button. The strip around it is fixed to the window and clips the bubble while that
 * slides in or out as `open` changes. Closing goes through `hideNotice`, which empties the slot
 * for whichever notice is in it.
 */
import type { ReactNode } from "react"
import { Icon, type IconName } from "../kit/icons/icon"
import { bareButton } from "../kit/style/bare-button"
import { COLOR_GRAY_1 } from "../kit/style/colors"
import { cssClass } from "../kit/style/css-class"
import { fingerRoom } from "../kit/style/finger-room"
import { SYSTEM_FONT } from "../kit/style/font-metrics"
import type { Style, StyleRecord } from "../kit/style/style-record"
import { useTheme } from "../kit/style/theme-context"
import { TOUCH_BAR_HEIGHT, units } from "../kit/style/units"
import { platformFlags } from "../platform/flags"
import { BannerStrip, messageLinks, SLIDE } from "./banner-strip"
import { hideNotice } from "./message-slots"

export interface NoticeConfiguration {
  /**
   * The theme's background is used only when there is no configuration at all, not when just the
   * colour is left out.
   */
  color?: string
  icon?: IconName
}

interface Props {
  /**
   * Rendered as React content, so a string shows as plain text and its markup isn't interpreted.
   */
  message: ReactNode
  style?: Style
  /**
   * False moves the bubble down by its own height, out of the strip's visible area.
   */
  open: boolean
  config?: NoticeConfiguration
}

/** A bubble that slides up above the bottom edge. */
export function NoticeView({ message, style, open, config }: Props) {
  const theme = useTheme()
  // The strip ends 45 px above the window's bottom, or at the height of the touch bar with the
  // mobile layout. The caller's style is spread last and can override that place.
  return (
    <BannerStrip
      style={{
        bottom: platformFlags.mobileLayout ? TOUCH_BAR_HEIGHT : 45,
        zIndex: 1002,
        display: "flex",
        justifyContent: "center",
        ...(style as StyleRecord),
      }}
    >
      <div
        className={cssClass({
          display: "flex",
          alignItems: "center",
          boxSizing: "border-box",
          maxWidth: platformFlags.mobileLayout ? "90%" : "60%",
          padding: `${units(1)}px ${units(1.5)}px`,
          borderRadius: units(2),
          fontFamily: SYSTEM_FONT.fontFamily,
          fontSize: "15px",
          textAlign: "center",
          background: config ? config.color : theme.noticeMessageBackground,
          color: COLOR_GRAY_1,
          transform: open ? "none" : "translateY(100%)",
          transition: `transform ${SLIDE}ms`,
          ...messageLinks,
        })}
      >
        {config?.icon && <Icon icon={config.icon} pack="far" style={{ fontSize: "16px" }} />}
        <div
          className={`messageContent ${cssClass({
            flexGrow: 1,
            padding: "0 8px",
            lineHeight: 1.4,
            color: COLOR_GRAY_1,
          })}`}
        >
          {message}
        </div>
        <button
          type="button"
          aria-label="Close"
          onClick={hideNotice}
          className={cssClass({
            ...bareButton,
            position: "relative",
            padding: `${units(0.5)}px ${units(0.5)}px ${units(0.5)}px 0`,
            fontSize: "16px",
            cursor: "pointer",
            ...fingerRoom,
          })}
        >
          <Icon icon="times-circle" />
        </button>
      </div>
    </BannerStrip>
  )
}
