import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { ItemContentEditable } from "./content/content-editable"

interface Props {
  item: Item
  version: number
  editable: boolean
  search: string
  className: string
  isFocused: boolean
  onFocus(): void
  onBlur(): void
}

const noteContentText = (item: Item) => item.noteContentText

/** An item's note: one line of it while it isn't edited, all of it while it is. */
export function Note({ item, version, editable, search, className, isFocused, onFocus, onBlur }: Props) {
  // A popup over the note has the focus, but the note is still what is being edited.
  const popup = useAppStateSelector(state => state?.popup?.for.target)
  const isActive = isFocused || (popup?.editor?.item?.id === item.id && popup.editor.root.closest(".notes") !== null)
  return (
    <div className={`notes ${className}`}>
      <ItemContentEditable
        item={item}
        version={version}
        getContentText={noteContentText}
        editable={editable}
        search={search}
        label="Note"
        // A note that can't be edited never gets the focus, and so would never show in full.
        className={isActive || !editable ? "active" : ""}
        onFocus={onFocus}
        onBlur={onBlur}
      />
    </div>
  )
}
