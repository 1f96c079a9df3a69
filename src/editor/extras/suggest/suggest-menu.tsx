/*
 * Draws what the armed input found last as a menu at its text, or as a bottom sheet in the mobile
 * layout. As an observer it redraws when a search replaces the results. A choice goes back to the
 * input, which hands its element to the option; leaving the menu disarms the input and keeps the
 * typed text.
 */
import { observer } from "mobx-react-lite"
import { Fragment } from "react"
import { MenuAtText } from "../../../org/kit/menus/menu-at-text"
import { MenuSectionHeader, MenuSeparator } from "../../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { BottomSheet } from "../../../org/kit/sheets/bottom-sheet"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { PopupBox } from "../../../org/poppy/popup-box"
import type { SuggestInput } from "./suggest-input"

/** The options of an armed input. */
export const SuggestMenu = observer(function SuggestMenuView({ input }: { input: SuggestInput }) {
  // Empty groups are dropped first, so that a separator stands only between groups that are shown.
  // With nothing left the menu vanishes, though an input that isn't strict stays armed and may
  // find something later.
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
    <MenuAtText
      anchor={input.node}
      className={cssClass(look, "suggestMenu")}
      cyclicNavigation
      stopKeydownEventPropagation
      minWidth={200}
      maxWidth={320}
      exit={exit}
    >
      {entries}
    </MenuAtText>
  )
})

const look = { "& .menu": { padding: "6px 0" } }
