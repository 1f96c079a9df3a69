import { focusItemNameEnd } from "../../../editor/caret"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { FocusLoan } from "../../../org/kit/layers/focus-loan"
import { FocusWithin } from "../../../org/kit/primitives/focus-within"
import { platformFlags } from "../../../org/platform/flags"
import { PopupBox, type PopupTarget } from "../../../org/poppy/popup-box"
import type { Item } from "../../classes/item"
import { coveringItem } from "../../commands/selection"
import { rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { LocationPickerPopup } from "./location-picker"
import { createItemAt, itemAt } from "./recent-locations"

export interface InlineSearchOptions {
  /** Runs inside the operation batch that made the item, if it is a new one. */
  onSelect(item: Item): void
  /** Runs when the user closes the picker without a choice. The caret stays where this puts it. */
  onClose?(): void
}

declare module "../../../metal/keys" {
  interface Services {
    "inline-search": { execute(target: PopupTarget, item: Item, options: InlineSearchOptions): void }
  }
}

/** Asks where an item is to be moved. */
const inlineSearchProvider: Provider = {
  name: "doc/plugins/inline-search",
  register: app => app.resolver("inline-search", () => ({ execute })),
}

export default inlineSearchProvider

function execute(target: PopupTarget, item: Item, { onSelect, onClose }: InlineSearchOptions) {
  // Now: a slash command's chip is gone by the time the popup is drawn.
  const position = new PopupBox(target).bottom.left.tuple

  const choose = (find: () => Item | undefined) => {
    // Before the step begins: undo brings the caret back to where it is then.
    close()
    if (coveringItem(item)) focusItemNameEnd(rowToEdit(item))
    changeOutline(() => {
      const chosen = find()
      if (chosen) onSelect(chosen)
    })
  }
  const isInPicker = (element: Element | null) => element?.closest(".popper-container") != null
  const loan = new FocusLoan(isInPicker)
  loan.take()
  const close = () => {
    popup.unpop()
    loan.end()
  }
  const closeUnlessFocused = () => {
    const { mobileLayout } = platformFlags
    // A phone's picker also loses the focus when its keyboard is closed. With the caret back, that would open again.
    const leave = mobileLayout ? () => popup.unpop() : close
    setTimeout(() => isInPicker(document.activeElement) || leave(), mobileLayout ? 200 : 0)
  }
  const popup = ioc("popups")
    .pop(() => (
      <FocusWithin onFocusLeave={closeUnlessFocused}>
        <LocationPickerPopup
          forItem={item}
          position={position}
          headerText="Move to"
          analyticsPrefix="Move-to"
          onAction={location => choose(() => itemAt(location))}
          onSubAction={(location, name) => choose(() => createItemAt(location, name))}
          onClose={() => {
            onClose?.()
            close()
          }}
        />
      </FocusWithin>
    ))
    .at(target)
}
