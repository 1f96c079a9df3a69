import { observer } from "mobx-react-lite"
import { Fragment } from "react"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { FlyoutAlign } from "../../../org/kit/layers/flyout"
import { MenuSectionHeader, MenuSeparator } from "../../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { MenuList } from "../../../org/kit/menus/menu-list"
import { FloatingBox } from "../../../org/kit/primitives/floating-box"
import { BottomSheet } from "../../../org/kit/sheets/bottom-sheet"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { PopupBox } from "../../../org/poppy/popup-box"
import type { SuggestInput } from "./suggest-input"

/** The options of an armed input: a menu under it, or above it near the window's lower edge. */
export const SuggestMenu = observer(function SuggestMenuView({ input }: { input: SuggestInput }) {
  const groups = input.search.found.filter(group => group.options.length > 0)
  if (!groups.length) return null

  const exit = () => input.disarm("Suggest: User exited the menu, disarming...")
  const entries = groups.map(({ name, options }, index) => (
    <Fragment key={name}>
      {index > 0 && !platformFlags.mobileLayout && <MenuSeparator />}
      <MenuSectionHeader data-ascii={`# ${name}`}>{name}</MenuSectionHeader>
      {options.map((option, place) => (
        <MenuItem key={place} {...option} label={option.name} onSelect={() => input.select(option)} />
      ))}
    </Fragment>
  ))

  if (platformFlags.mobileLayout) {
    return (
      <BottomSheet overScreen={false} position={new PopupBox(input.node).bottom.left.tuple} exit={exit}>
        {entries}
      </BottomSheet>
    )
  }
  return (
    <FloatingBox
      anchor={input.node}
      placement="bottom-start"
      offset={[0, 4]}
      className={cssClass(boxLook, "suggestMenu")}
      // A press on a header or the scroll bar must not take the caret out of the input.
      onMouseDown={keepFocus}
    >
      {/* Not `Menu`, which takes no keys until it has begun to unfold: a quick Enter would split the item. */}
      <MenuList
        initialSelect={0}
        cyclicNavigation
        stopKeydownEventPropagation
        align={FlyoutAlign.None}
        minWidth={200}
        maxWidth={320}
        maxHeight="min(360px, max(var(--room, 360px), 160px))"
        exit={exit}
      >
        {entries}
      </MenuList>
    </FloatingBox>
  )
})

// The box takes the menu's size, so that it knows when to flip.
const boxLook = { zIndex: 100, "& .menu": { position: "static", margin: 0, padding: "6px 0" } }
