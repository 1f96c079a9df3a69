import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { ItemContentEditable, type ItemContentEditableProps } from "./content/content-editable"

interface Props extends Omit<ItemContentEditableProps, "getContentText"> {
  isFocused: boolean
}

const noteContentText = (item: Item) => item.noteContentText

/** An item's note: one line of it while it isn't edited, all of it while it is. */
export function Note({ className, isFocused, ...text }: Props) {
  const { item, editable } = text
  // A popup over the note has the focus, but the note is still what is being edited.
  const popup = useAppStateSelector(state => state?.popup?.for.target)
  const isActive = isFocused || (popup?.editor?.item?.id === item.id && popup.editor.root.closest(".notes") !== null)
  return (
    <div className={`notes ${className}`}>
      <ItemContentEditable
        {...text}
        getContentText={noteContentText}
        label="Note"
        // A note that can't be edited never gets the focus, and so would never show in full.
        className={isActive || !editable ? "active" : ""}
      />
    </div>
  )
}
