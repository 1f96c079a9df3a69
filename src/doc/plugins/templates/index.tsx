import { useEffect, useLayoutEffect, useRef } from "react"
import { focusItemNameStart, selectItemName } from "../../../editor/caret"
import { saveEditingContent } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { hooks, ioc, reactor, uiDecorators } from "../../../metal/registries"
import { Button } from "../../../org/kit/controls/button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { shell } from "../../../org/ports/shell"
import { copyTextToClipboard } from "../../../org/util/clipboard"
import type { Item } from "../../classes/item"
import { hasTemplateTagOutsideLinks, isTemplate } from "../../classes/templates"
import { holdsCaret } from "../../commands/caret"
import { createNewProjectReference } from "../../commands/items"
import { contentKeyBindings } from "../../commands/keys"
import { notifyContentFocused } from "../../commands/selection"
import { dispatchKeyBindings, shortcutFromEvent } from "../../commands/shortcuts"
import { truncateProjectId } from "../../model/project-ids"
import { type ContentElement, getProject, nameContent, rowToEdit } from "../../screen/rows"
import { escapeMarkupText } from "../../text/markup/escape-text"
import type { ItemContentEditableProps } from "../../ui/item/content/content-editable"
import { changeOutline } from "../../undo/change-outline"
import { isChangedElsewhereNow } from "../../undo/from-elsewhere"
import { findUndoStep } from "../../undo/undo"
import { mayUse, templateButtonLabel } from "./template-of-button"

/** A collapsed item that is tagged "#template" is a button which makes a copy of it. */
const templatesProvider: Provider = {
  name: "doc/plugins/templates",

  register() {
    hooks.middleware("item:name-component", (item, next) =>
      isTagged(item) && !isOpen(item) && !isTypedIn(item) ? TemplateButtonName : next(),
    )
    // A piece beside the ordinary name: another component would drop the caret as the tag is typed or deleted.
    uiDecorators.decorate("item:name:after", ({ item, pieces }, next) => {
      if (isTagged(item) && isOpen(item)) pieces.push(() => <TemplateTools item={item} />)
      return next()
    })
    hooks.before("editor:edited", ({ element }) => {
      typedIn = element
    })
    hooks.before("editor:paste", ({ editor }) => {
      typedIn = editor.root
    })
    hooks.middleware("editor:blur", ({ editor }, next) => {
      next()
      const { item } = editor
      const wasTypedIn = typedIn === editor.root
      if (wasTypedIn) typedIn = undefined
      if (!item || !isTagged(item) || !(wasTypedIn || isEmptied(item))) return
      if (isEmptied(item)) item.isExpanded = false
      else item.markChanged()
      void shell.rerenderApp()
    })
    reactor.plug({
      reactor: {
        ProjectItem: {
          duplicate({ original, duplicate }) {
            const source = original.name.includes("#use-template:") && templateButtonLabel(original).source
            // The copy is the user's own, and would do what the original may not.
            if (source && !mayUse(original, source)) duplicate.nm = duplicate.nm?.replace(/(#use-template):\w+/g, "$1")
          },
        },
      },
    })
  },
}

export default templatesProvider

/** The text that the user is typing in: it doesn't turn into a template's button before the caret has left it. */
let typedIn: ContentElement | undefined

const isTypedIn = (item: Item) => typedIn?.editor?.item?.id === item.id
const isTagged = (item: Item) => item.name.includes("template") && isTemplate(item) && hasTemplateTagOutsideLinks(item)
/** The item was open when its last child was deleted: the user may be writing on in its name. */
const isEmptied = (item: Item) => item.isExpanded && !item.toDestination().children.length
const isOpen = (item: Item) => item.isCurrentItem || item.isVisuallyExpanded || isEmptied(item)

function TemplateButtonName({ item, className = "", onFocus, onBlur }: ItemContentEditableProps) {
  const content = useRef<HTMLDivElement>(null)
  useFirstChild(item)
  useCaretHandOver(content)
  const look = cssClass({
    outline: "none",
    // The label's first line stands at the middle of the name's, as the bullet does.
    "> .template": { width: "fit-content", marginTop: `calc(0.5lh - ${platformFlags.mobileLayout ? 18 : 12}px)` },
    "&:focus button": { ...(focusRing["&:focus-visible"] as StyleRecord), outlineOffset: 1 },
    button: {
      display: "block",
      maxWidth: "100%",
      margin: "0 0 2px",
      textAlign: "start",
      overflowWrap: "anywhere",
      cursor: "pointer",
    },
  })
  return (
    <div
      ref={content}
      className={`content readOnly ${look}`}
      tabIndex={-1}
      onFocus={event => {
        onFocus?.(event)
        notifyContentFocused(event.currentTarget)
      }}
      onBlur={onBlur}
      onKeyDown={event => pressKey(event, item)}
    >
      <div className={`template ${className}`} contentEditable={false}>
        <Button
          type="button"
          tabIndex={-1}
          disabled={item.parent?.childrenAreInReadOnlyTree}
          onMouseDown={keepFocus}
          onClick={() => {
            ignoreSecondClick()
            insertCopy(item)
          }}
        >
          + New {templateButtonLabel(item).title}
        </Button>
      </div>
    </div>
  )
}

/** Keys of a name that act on the whole item: folding, zooming, indenting, moving, completing and deleting. */
const ITEM_KEYS =
  /^((ctrl|meta|alt)\+(shift\+)?(up|down|left|right|space|[.,])|(shift\+)?tab|(ctrl|meta)\+(return|shift\+backspace))$/

function pressKey(event: React.KeyboardEvent, item: Item) {
  const key = shortcutFromEvent(event.nativeEvent) ?? ""
  const goTo = (other: Item | null | undefined) => {
    event.preventDefault()
    if (other && !other.isMainDocumentRoot) focusItemNameStart(rowToEdit(other))
  }
  if (key === "up" || key === "left") goTo(item.previousVisibleItem)
  else if (key === "down" || key === "right") goTo(item.nextVisibleItem)
  else if (key === "return" || key === "space") {
    event.preventDefault()
    insertCopy(item)
  } else if (ITEM_KEYS.test(key)) dispatchKeyBindings(event, contentKeyBindings)
}

/** Folding by key swaps the text for the button, and back. The focus goes along, or the next key would go nowhere. */
function useCaretHandOver(content: React.RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = content.current!
    const row = getProject(element)
    // Not by `setCaretInContent`, which refuses while the children slide.
    const focusName = () => {
      const name = nameContent(row)
      if (!name?.isConnected || document.activeElement !== document.body) return
      name.focus({ preventScroll: true })
      window.getSelection()?.collapse(name, 0)
    }
    // The row marks its name while that has the focus, and no blur tells it of an element that is taken away.
    if (element.parentElement?.classList.contains("name--focused")) focusName()
    return () => {
      if (document.activeElement === element) queueMicrotask(focusName)
    }
  }, [content])
}

function TemplateTools({ item }: { item: Item }) {
  const isLeft = isEmptied(item)
  useEffect(() => {
    // In a microtask: before the command has ended, the caret may still move.
    if (isLeft) queueMicrotask(() => isEmptied(item) && !holdsCaret(item) && fold(item))
  }, [item, isLeft])
  const { source } = templateButtonLabel(item)
  return (
    <div className={`belowName ${toolsClass}`}>
      {source ? (
        <Button href={`#/${truncateProjectId(source.id)}`}>View template</Button>
      ) : (
        <Button type="button" onMouseDown={keepFocus} onClick={() => copyButton(item.toDestination())}>
          Copy Template Button
        </Button>
      )}
    </div>
  )
}

const toolsClass = cssClass({
  flexBasis: "100%",
  margin: "2px 0 6px",
  lineHeight: "24px",
  "@media print": { display: "none" },
})

function fold(item: Item) {
  item.isExpanded = false
  void shell.rerenderApp()
}

/** Gives the template a first child: only an item with children can be opened, to edit its text again. */
function useFirstChild(item: Item) {
  const isEmpty = item.toDestination().children.length === 0
  useEffect(() => {
    const template = item.toDestination()
    if (!isEmpty || template.children.length || template.childrenAreInReadOnlyTree) return
    const tagging = findUndoStep(
      ({ type, data }) =>
        type === "edit" && data.projectid === template.id && data.name?.includes("template") === false,
    )
    // The page on which somebody has just made the template gives it the child.
    if (!tagging && isChangedElsewhereNow(template)) return
    changeOutline(() => createNewProjectReference(template.projectReference, 0), {
      undoStep: tagging ?? "none",
      behindUser: true,
    })
    item.isExpanded = false
  }, [item, isEmpty])
}

function copyButton(template: Item) {
  // The press has left the focus in the name, which may have been typed a moment ago.
  saveEditingContent()
  const name = template.nameInPlainText.replace(/\s?#template\s?/g, " ").trim()
  if (copyTextToClipboard(`${name} #use-template:${truncateProjectId(template.id)}`)) {
    ioc("messages").success("Button copied. Paste it where you want it!", 5000)
  } else {
    ioc("messages").failure("That couldn't be copied to the clipboard.")
  }
}

/** Puts a copy of the template after its button, with the name selected for typing over it. */
function insertCopy(button: Item) {
  const { parent } = button
  if (!parent || parent.childrenAreInReadOnlyTree) return
  const source = templateButtonLabel(button).source ?? button
  const template = source.toDestination()
  if (template.isOriginalNotFound || !mayUse(button, source)) {
    // Or the name typed for the copy would stand in the row that had the caret.
    focusItemNameStart(rowToEdit(button))
    ioc("messages").failure("This button can't be used here. Copy a new one from its template.", 5000)
    return
  }
  changeOutline(() => {
    const [copy] = parent.duplicateUnder([template], button.priority + 1, false)
    if (!copy) return
    copy.applyLocalEdit(escapeMarkupText(templateButtonLabel(copy).title), null)
    copy.isExpanded = false
    // Not `copy`: inside a mirror another item shows it.
    const shown = button.nextSibling
    if (shown) selectItemName(rowToEdit(shown))
  })
}
