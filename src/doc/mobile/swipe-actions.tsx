/*
 * Draws what a swiped name uncovers: on its left a strip that signals completion, on its right a
 * strip with four buttons. Both are absolutely positioned and rendered into the name's own
 * element, so they travel with its transform and need no motion of their own. The measured offsets
 * place them just past the page's edges. The gesture's owner supplies the state and `reset`; a
 * button runs its command first and then calls `reset`, which sends the name back.
 */
import type { CSSProperties, ReactNode } from "react"
import { keepWriting } from "../../editor/content"
import { ioc, uiDecorators } from "../../metal/registries"
import type { Swipe } from "../../org/kit/hooks/use-horizontal-swipe"
import { usePageRelativeOffset } from "../../org/kit/hooks/use-page-relative-offset"
import { Icon, type IconName } from "../../org/kit/icons/icon"
import { bareButton } from "../../org/kit/style/bare-button"
import { COLOR_GREEN } from "../../org/kit/style/colors"
import { cssClass } from "../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../org/kit/style/font-metrics"
import { useTheme } from "../../org/kit/style/theme-context"
import { updateState } from "../../org/state/store"
import type { Item } from "../classes/item"
import { deleteProjectsWithWarning, duplicate } from "../commands/items"
import { mayBeDeleted } from "../shell/item-menu/item-menu-items"
import { openSheet, SheetKind } from "./sheets"

declare module "../../metal/keys" {
  interface SlotProps {
    /** What a swipe to the right uncovers. Decorators pass on another style and other children. */
    "mobile:item:swipe-right": {
      item: Item
      swipeWillSucceed: boolean
      swipeState: Swipe | null
      style: CSSProperties
      children: ReactNode
    }
  }
}

interface Props {
  item: Item
  /** The row's name, which holds the actions and slides with them. */
  name: HTMLElement | null
  /**
   * True while the name is dragged more than 100px to the right; at exactly 100 it is still false.
   */
  swipeWillSucceed: boolean
  /** The gesture as it began. Null while no finger moves the name. */
  swipeState: Swipe | null
  /** Slides the name back. */
  reset?(): void
}

/** Until the name is measured, both strips wait far outside the window. */
const OUT_OF_SIGHT = { left: -10_000, right: 10_000 }

/**
 * Height follows the name: one of 24px gets a 44px strip that overhangs it by 10px above and
 * below, one of 70px gets 70px. Without a font of its own the strip would inherit the name's.
 */
const strip = {
  position: "absolute",
  top: "50%",
  display: "flex",
  boxSizing: "border-box",
  width: "100vw",
  height: "max(100%, 44px)",
  transform: "translateY(-50%)",
  fontFamily: SYSTEM_FONT.fontFamily,
  fontSize: 16,
  fontWeight: "normal",
}

const signalClass = cssClass({ ...strip, alignItems: "center", justifyContent: "flex-end", gap: 8, paddingRight: 16 })

/** The two strips that wait beyond the page's edges, one on each side of a name. */
export function SwipeActions({ item, name, swipeWillSucceed, swipeState, reset }: Props) {
  const theme = useTheme()
  const offsets = usePageRelativeOffset(name, OUT_OF_SIGHT)
  const { parent } = item
  const share = ioc.maybe("share:dialog")

  // With `left` at -16 the strip's right edge lies 16px before the name's left edge; the
  // unmeasured -10000 puts it 10000px away.
  const signal = {
    right: `calc(100% - ${offsets.left}px)`,
    background: swipeWillSucceed ? COLOR_GREEN : theme.swipeMenuBackground,
    color: swipeWillSucceed ? "#333" : theme.gray2,
  }
  // False for a read-only item, which leaves the strip without text or icon.
  const completion = !item.isReadOnly() && (
    <>
      {item.isCompleted ? "Uncomplete" : "Complete"}
      <Icon icon={item.isCompleted ? "undo" : "check"} size="lg" />
    </>
  )
  const cellsClass = cssClass({
    ...strip,
    background: theme.lineColor,
    color: theme.gray3,
    "> button": { ...bareButton, flex: 1, "&:active": { background: theme.gray5 }, "&:disabled": { opacity: 0.3 } },
  })
  // Only the truthiness of `isPossible` counts, so a missing share dialog or parent disables its
  // button. Duplicate's `parent!` relies on that: a disabled button gets no click.
  const cell = (label: string, icon: IconName, isPossible: unknown, action: () => void) => (
    <button
      type="button"
      aria-label={label}
      disabled={!isPossible}
      onMouseDown={keepWriting}
      onClick={() => {
        action()
        reset?.()
      }}
    >
      <Icon icon={icon} size="lg" />
    </button>
  )

  return (
    <>
      {uiDecorators(
        "mobile:item:swipe-right",
        ({ style, children }) => (
          <div className={`swipeRight ${signalClass}`} style={{ ...signal, ...style }}>
            {children}
          </div>
        ),
        { item, swipeWillSucceed, swipeState, style: {}, children: completion },
      )}
      {swipeState && (
        <div className={cellsClass} style={{ left: `calc(100% + ${offsets.right}px)` }}>
          {cell("Share", "users", share, () => share?.openForItem(item))}
          {cell("Duplicate", "copy", parent?.projectReference.canCreateChild() && !item.isBacklinkRoot, () =>
            duplicate([item.projectReference], parent!.projectReference, item.priority + 1),
          )}
          {cell("Delete", "trash-alt", mayBeDeleted(item), () =>
            deleteProjectsWithWarning([item], { focusNeighbour: false }),
          )}
          {cell("Item menu", "ellipsis-v-alt", true, () => {
            // `openSheet` is told only the kind of sheet, so the item goes into the app state
            // first.
            updateState({ mobileItemMenuItem: item })
            openSheet(SheetKind.ItemMenu)
          })}
        </div>
      )}
    </>
  )
}
