import type { PropsWithChildren, ReactElement } from "react"
import { trackAppEvent } from "../../../org/bookkeeper"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { HoverTooltip } from "../../../org/kit/primitives/hover-tooltip"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import type { Item } from "../../classes/item"
import { updatesOf } from "../../collaboration"
import { changeOutline } from "../../undo/change-outline"
import { activeCounter, counterOfAll } from "./counters"
import { hideCreatedForSearch, trackInView } from "./search-view"

/** What a result offers under the pointer. The keys are those by which the configuration orders hover buttons. */
export function resultHoverButton(item: Item): ReactElement {
  if (activeCounter(item).unreadSize()) return <ReadStateMarker key="read-state-marker" item={item} />
  const hide = () => {
    hideCreatedForSearch(item)
    trackAppEvent("Hide item created for search")
  }
  return <ReadButton key="mark-sign-item-read" icon="check" tooltip="Hide" onClick={hide} />
}

export function CurrentItemReadButton({ item }: { item: Item }) {
  const look = cssClass({
    position: "relative",
    zIndex: 1,
    display: "flex",
    justifyContent: "flex-end",
    // Beside the button that adds a card.
    ".dashboard > &": { marginRight: 44 },
  })
  return (
    <div className={look}>
      <ReadStateMarker item={item} />
    </div>
  )
}

function ReadStateMarker({ item }: { item: Item }) {
  const all = counterOfAll(item)
  const hasUnreadBelow = all.unreadSize() > Number(all.isItemUnread())
  if (!hasUnreadBelow && !activeCounter(item).isItemUnread()) return null

  const { isCurrentItem } = item
  const isSingle = !hasUnreadBelow && !isCurrentItem
  const mark = () => {
    trackInView(isCurrentItem ? "'Mark all as read' button click" : "Mark as read button click")
    const action = isCurrentItem ? "markAllRead" : isSingle ? "markRead" : "markSubtreeRead"
    changeOutline(() => updatesOf(item)?.[action]())
  }
  if (isSingle) return <ReadButton icon="check" tooltip="Mark read" onClick={mark} />
  return (
    <ReadButton icon="check-double" tooltip={`Mark ${all.unreadSize()} read`} onClick={mark}>
      {isCurrentItem && "Mark as read"}
    </ReadButton>
  )
}

interface ButtonProps {
  icon: IconName
  tooltip: string
  onClick(): void
}

function ReadButton({ icon, tooltip, onClick, children }: PropsWithChildren<ButtonProps>) {
  const { headerButtonColorOn: accent } = useTheme()
  const look = cssClass(
    {
      display: "flex",
      alignItems: "center",
      gap: 6,
      height: 22,
      padding: "0 10px",
      border: `1px solid ${accent}`,
      borderRadius: 11,
      background: "none",
      color: accent,
      fontFamily: SYSTEM_FONT.fontFamily,
      fontSize: 12,
      whiteSpace: "nowrap",
      cursor: "pointer",
      ...focusRing,
      // In a narrow window the sheet's margin must hold this and the comment button.
      ".nameHoverButtons &": { justifyContent: "center", width: 20, height: 20, marginLeft: -4, padding: 0 },
      ".boardColumn &": { margin: "0 -3px 0 0" },
      "&:hover": { background: `color-mix(in srgb, ${accent} 15%, transparent)` },
      "@media print": { display: "none" },
    },
    "commentHoverButton",
  )
  return (
    <HoverTooltip content={tooltip}>
      <button
        type="button"
        className={look}
        aria-label={children ? undefined : tooltip}
        onMouseDown={keepFocus}
        onClick={onClick}
      >
        <Icon icon={icon} />
        {children}
      </button>
    </HoverTooltip>
  )
}
