import { observable, runInAction } from "mobx"
import { observer } from "mobx-react-lite"
import type { ReactNode } from "react"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { TOUCH_BAR_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"

const screens = observable.map<string, ReactNode>({}, { deep: false })

/** Shows something over the page, in the place of what had that name before. Null takes it away. */
export function showScreen(name: string, content: ReactNode): void {
  runInAction(() => screens.set(name, content))
}

/** Steps, videos, landings and presentation controls. They outlive the guide that showed them. */
export const GuideScreens = observer(() =>
  [...screens].map(([name, content]) => (
    <ErrorBoundary key={name} retryFor={content}>
      {content}
    </ErrorBoundary>
  )),
)

/** From the lowest to the highest. Bars stay below dialogs, and the rest covers the page's menus. */
export const LAYERS = { bar: 2, cornerVideo: 2, tooltip: 101, video: 1100, landing: 1101 }

/** Where the page ends: on touch screens above the tab bar. */
export const PAGE_BOTTOM = platformFlags.mobileLayout ? TOUCH_BAR_HEIGHT : 0

export const overlayLook = { position: "fixed", boxSizing: "border-box", fontFamily: SYSTEM_FONT.fontFamily } as const

export const bottomBarLook = (theme: Theme) =>
  ({
    ...overlayLook,
    inset: `auto 0 ${PAGE_BOTTOM}px`,
    zIndex: LAYERS.bar,
    display: "flex",
    alignItems: "center",
    gap: 12,
    padding: "16px 24px",
    borderTop: theme.headerBorder,
    background: theme.dialogBackground,
    color: theme.dialogTextColor,
    "@media print": { display: "none" },
  }) as const

export const buttonRowClass = () => cssClass({ display: "flex", flexWrap: "wrap", justifyContent: "center", gap: 12 })
