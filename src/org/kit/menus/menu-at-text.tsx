import { keepFocus } from "../controls/keep-focus"
import { FlyoutAlign } from "../layers/flyout"
import { type AnchorSource, FloatingBox } from "../primitives/floating-box"
import { cssClass } from "../style/css-class"
import { MenuList, type MenuListProps } from "./menu-list"

interface Props extends Omit<MenuListProps, "className"> {
  anchor: AnchorSource
  /** Of the box. */
  className: string
}

/** Suggestions under what is being typed, or above it near the window's lower edge. The caret stays in the text. */
export function MenuAtText({ anchor, className, ...menu }: React.PropsWithChildren<Props>) {
  return (
    <FloatingBox
      anchor={anchor}
      placement="bottom-start"
      offset={[0, 4]}
      className={cssClass(boxLook, className)}
      // A press on a header or the scroll bar must not take the caret out of the text.
      onMouseDown={keepFocus}
    >
      {/* Not `Menu`, which takes no keys until it has begun to unfold: a quick Enter would split the item. */}
      <MenuList
        initialSelect={0}
        align={FlyoutAlign.None}
        maxHeight="min(360px, max(var(--room, 360px), 160px))"
        {...menu}
      />
    </FloatingBox>
  )
}

// The box takes the menu's size, so that it knows when to flip.
const boxLook = { zIndex: 100, "& .menu": { position: "static", margin: 0 } }
