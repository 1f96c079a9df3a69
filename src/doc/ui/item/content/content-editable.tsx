import { memo, useLayoutEffect, useRef, useState } from "react"
import type { EditorPlugin } from "../../../../editor/core/editor"
import { useTheme } from "../../../../org/kit/style/theme-context"
import { platformFlags } from "../../../../org/platform/flags"
import type { Item } from "../../../classes/item"
import type { ContentText } from "../../../text/content-text"
import { contentClass, placeholderClass } from "./content-styles"
import { EditedText, textEvents } from "./edited-text"

export interface ItemContentEditableProps {
  item: Item
  /** A change draws the text again. */
  version: number
  getContentText(item: Item): ContentText
  editable: boolean
  search?: string
  className?: string
  placeholder?: string | null
  /** What a screen reader calls the text. */
  label?: string
  plugins?: EditorPlugin[]
  onFocus?(event: React.FocusEvent): void
  onBlur?(event: React.FocusEvent): void
}

/** An item's name or note, edited in place. Changes below the item don't reach it. */
export const ItemContentEditable = memo(function ContentEditable(props: ItemContentEditableProps) {
  const { item, version, getContentText, editable, search, className, placeholder } = props
  const theme = useTheme()
  const text = (useRef<EditedText>(null).current ??= new EditedText(props))
  text.props = props

  useLayoutEffect(() => text.enter(), [text, item, getContentText])
  // The version and the search stand for what the item shows
  useLayoutEffect(() => text.showStored(), [text, item, version, search, getContentText])

  return (
    <>
      {placeholder && <Placeholder text={text}>{placeholder}</Placeholder>}
      <div
        ref={text.element}
        className={`content ${contentClass(theme)}${className ? ` ${className}` : ""}${item.gid ? "" : " data-hj-suppress"}`}
        // On a touch screen a text is editable, and takes the focus, only once it was tapped or given the caret.
        contentEditable={platformFlags.mobileLayout ? undefined : editable}
        suppressContentEditableWarning
        // What a browser's translator puts in here would be saved in the place of the user's words.
        translate={item.isReadOnly() ? undefined : "no"}
        role="textbox"
        dir="auto"
        tabIndex={platformFlags.mobileLayout ? undefined : -1}
        aria-label={props.label ?? (placeholder || "Item")}
        {...textEvents}
      />
    </>
  )
})

function Placeholder({ text, children }: { text: EditedText; children: string }) {
  const [isEmpty, setIsEmpty] = useState(() => text.isEmpty())
  useLayoutEffect(() => {
    text.onChange = () => setIsEmpty(text.isEmpty())
    return () => {
      text.onChange = undefined
    }
  }, [text])
  if (!isEmpty) return null
  return (
    <div className={`contentEditablePlaceholderWrapper ${placeholderClass}`}>
      <div className="contentEditablePlaceholder">{children}</div>
    </div>
  )
}
