import { memo, useLayoutEffect, useRef, useState } from "react"
import { clearFormatFlags } from "../../../../editor/caret"
import { Editor, type EditorPlugin } from "../../../../editor/core/editor"
import { EditorInputEvent } from "../../../../editor/core/editor-input-event"
import { closeDateAutocomplete, closeTagAutocomplete, Responders } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { useTheme } from "../../../../org/kit/style/theme-context"
import type { Item } from "../../../classes/item"
import { isComposing, noteCaretBeforeEdit, saveContent, setComposing } from "../../../commands/content"
import type { ContentElement } from "../../../commands/rows"
import { notifyContentFocused } from "../../../commands/selection"
import { AttributeType } from "../../../text/attribute-registry"
import { handleContentCopy, handleContentCut, pasteIntoContent } from "../../../text/clipboard"
import type { ContentText } from "../../../text/content-text"
import { contentClass, placeholderClass } from "./content-styles"
import { processEdit, showContent } from "./edit-step"
import { handleKeyDown } from "./key-step"
import { dropForeignText } from "./native-edits"
import { CaretTracker, HoverTracker } from "./trackers"

export interface ItemContentEditableProps {
  item: Item
  /** A change draws the text again. */
  version: number
  getContentText(item: Item): ContentText
  editable: boolean
  search?: string
  className?: string
  placeholder?: string | null
  plugins?: EditorPlugin[]
  onFocus?(event: React.FocusEvent): void
  onBlur?(event: React.FocusEvent): void
}

/** An item's name or note, edited in place. */
export const ItemContentEditable = memo(function EditableContent(props: ItemContentEditableProps) {
  const {
    item,
    version,
    getContentText,
    editable,
    search,
    className = "",
    placeholder,
    plugins,
    onFocus,
    onBlur,
  } = props
  const theme = useTheme()
  const element = useRef<ContentElement & HTMLDivElement>(null)
  const [isEmpty, setIsEmpty] = useState(() => getContentText(item).isEmpty())
  const [tools] = useState(() => {
    const editor = new Editor(() => element.current!, plugins)
    return {
      editor,
      caret: new CaretTracker(editor),
      hover: new HoverTracker(editor),
      dropping: false,
    }
  })
  const { editor, caret, hover } = tools

  useLayoutEffect(() => {
    const root = element.current!
    root.editor = editor
    getContentText(item).locateAttribute(AttributeType.Link!)
    return () => {
      // A row can leave the page while it is edited, and then no blur tells of it.
      if (item.unsaved) saveContent(root)
      caret.blur()
      delete root.editor
    }
  }, [item, editor, caret, getContentText])

  // The version and the search stand for what the item shows
  useLayoutEffect(() => {
    // What the user is typing is never replaced by the stored text.
    if (isComposing(editor.root) || tools.dropping || item.unsaved) return
    const text = getContentText(item)
    showContent(editor, text)
    setIsEmpty(text.isEmpty())
  }, [item, version, search, editor, getContentText])

  const processInput = (typed: string | null) => {
    if (isComposing() || tools.dropping) return
    if (item.isReadOnly()) {
      // An input method can't be held back.
      showContent(editor, getContentText(item))
      return
    }
    setIsEmpty((element.current?.textContent ?? "").trim() === "")
    editor._enhance()
    processEdit(editor, typed)
  }

  return (
    <>
      {isEmpty && placeholder && (
        <div className={`contentEditablePlaceholderWrapper ${placeholderClass}`}>
          <div className="contentEditablePlaceholder">{placeholder}</div>
        </div>
      )}
      <div
        ref={element}
        className={`content ${contentClass(theme)} ${className}${item.gid ? "" : " data-hj-suppress"}`}
        contentEditable={editable}
        suppressContentEditableWarning
        spellCheck
        role="textbox"
        tabIndex={-1}
        aria-label={placeholder ?? undefined}
        onFocus={event => {
          onFocus?.(event)
          caret.focus()
          notifyContentFocused(event.currentTarget)
        }}
        onBlur={event => {
          setComposing(null)
          hooks("editor:blur", { editor, event }, () => {
            onBlur?.(event)
            caret.blur()
            Responders.send({ signal: "Blur" })
            closeDateAutocomplete()
            saveContent(event.currentTarget)
            clearFormatFlags()
            closeTagAutocomplete()
          })
        }}
        onCompositionStart={event =>
          hooks("editor:compositionstart", { editor, event }, () => {
            noteCaretBeforeEdit(event.currentTarget)
            setComposing(event.currentTarget)
          })
        }
        onCompositionEnd={event =>
          hooks("editor:compositionend", { editor, event }, () => {
            setComposing(null)
            processInput(event.data)
          })
        }
        onInput={event => {
          setIsEmpty((event.currentTarget.textContent ?? "").trim() === "")
          const { data, inputType } = event.nativeEvent as InputEvent
          const typed = inputType?.startsWith("insert") ? (data ?? null) : null
          hooks("editor:input", new EditorInputEvent(editor, event), () => processInput(typed))
        }}
        onKeyDown={event => hooks("editor:key-down", { editor, event }, () => handleKeyDown(editor, event))}
        onKeyUp={event => hooks("editor:key-up", { editor, event }, undefined)}
        onClick={closeTagAutocomplete}
        onCut={event => {
          if (item.isReadOnly()) event.preventDefault()
          else handleContentCut()
        }}
        onCopy={handleContentCopy}
        onPaste={event =>
          hooks("editor:paste", { editor, event }, () => pasteIntoContent(event.currentTarget, event.nativeEvent))
        }
        onDrop={event => {
          if (dropForeignText(event.currentTarget, event.nativeEvent)) return
          // The engine moves the text after this event, and its input follows in the same task.
          tools.dropping = true
          setTimeout(() => {
            tools.dropping = false
            if (element.current) processInput(null)
          })
        }}
        onMouseDown={() => caret.press()}
        onMouseMove={event => hover.move(event)}
        onMouseLeave={() => hover.leave()}
      />
    </>
  )
})
