import type { PropsWithChildren } from "react"
import { focusItemNameStart } from "../../../editor/caret"
import { saveEditingContent } from "../../../editor/content"
import { Editor } from "../../../editor/core"
import type { Provider } from "../../../metal/app"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { platformFlags } from "../../../org/platform/flags"
import type { PopupTarget, Rect } from "../../../org/poppy/popup-box"
import { useNotedState } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { labelOf } from "../../classes/shown-text"
import { hasPlaceToGoOn, placeBeside, writesElsewhere } from "../../commands/caret"
import { moveItems, sayImmovable } from "../../commands/items"
import { coveringItem, itemsMeantByKeys } from "../../commands/selection"
import { addGlobalKeyboardShortcut, joinShortcutKeys, KEY_ALT, KEY_COMMAND, KEY_CTRL } from "../../commands/shortcuts"
import { zoomTo } from "../../commands/zoom"
import type { OperationBatch } from "../../operations/current-batch"
import { nameContent, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { getNewestUndoStep, undo } from "../../undo/undo"

declare module "../../../metal/keys" {
  interface Services {
    "move-to": MoveToService
  }
}

/** Moves items under one that the user picks by name. */
const moveToProvider: Provider = {
  name: "doc/plugins/move-to",

  register(app) {
    const moveTo = new MoveToService()
    const entry = { icon: "long-arrow-right", label: "Move To..." } as const
    app.resolver("move-to", () => moveTo)
    app.resolver("slash.commands:move-to", () => ({
      ...entry,
      group: "Actions",
      available: () => true,
      execute: ({ items }) => proposeAtCaret(items),
    }))
    uiDecorators.decorate("item:menu:elements", (props, next) => {
      if (props.isReadOnly) return next()
      const action = () => proposeAtName([props.item])
      return next({ ...props, elements: [...props.elements, { ...entry, shortcut: moveTo.shortcutHint, action }] })
    })
    addGlobalKeyboardShortcut(proposeByKey, [moveTo.shortcut])
  },
}

export default moveToProvider

export class MoveToService {
  readonly shortcut = platformFlags.macOS ? "ctrl+meta+m" : "alt+ctrl+m"
  readonly shortcutHint = joinShortcutKeys([platformFlags.macOS ? KEY_COMMAND : KEY_ALT, KEY_CTRL, "M"])

  /** Opens the picker below the anchor. */
  propose({ for: items, at }: { for: Item[]; at: PopupTarget }): void {
    const [first] = items
    if (!first) return
    const areSelected = coveringItem(first) !== undefined
    ioc("inline-search").execute(at, first, {
      onSelect(destination) {
        // Somebody else may have deleted some while the picker was open.
        const left = items.filter(item => item.isDisplayable())
        moveUnder(destination, left, areSelected)
      },
    })
  }
}

const MESSAGE_TIME = 5000

const fixedAt = (rect: Rect): PopupTarget => ({ getBoundingClientRect: () => rect })

function proposeAtName(items: Item[]) {
  const name = items[0] && nameContent(rowToEdit(items[0]))
  if (name) ioc("move-to").propose({ for: items, at: fixedAt(name.getBoundingClientRect()) })
}

function proposeByKey(event: KeyboardEvent) {
  const selected = itemsMeantByKeys()
  const written = Editor.focusedInstance?.item
  const items = selected.length || !written ? selected : [written]
  // The picker would offer to make a new parent for items that can't go there.
  if (items.every(item => item.projectReference.isInReadOnlyTree())) return
  event.preventDefault()
  if (selected.length) proposeAtName(selected)
  else proposeAtCaret(items)
}

function proposeAtCaret(items: Item[]) {
  const editor = Editor.focusedInstance
  if (!editor) return proposeAtName(items)
  // A caret in an empty text has no rectangle.
  const caret = window.getSelection()?.getRangeAt(0).getClientRects()[0] ?? editor.root.getBoundingClientRect()
  ioc("move-to").propose({ for: items, at: fixedAt(caret) })
}

function moveUnder(destination: Item, items: Item[], areSelected: boolean) {
  const name = labelOf(destination)
  const leaves = items.length > 0 && hasPlaceToGoOn(items) && !items.some(item => item.isCurrentItem)
  const placeCaret = leaves ? placeBeside(items) : undefined
  const moved = changeOutline(() => {
    if (!items.length || !items.every(item => destination.canMoveUnder(item))) return []
    // A column or a dashboard's card looks open while it is empty. It stays so when it gets its first item.
    const isColumn = hooks("item:is-scrollable-container:vertical", { item: destination }, false)
    if (isColumn && !destination.children.length) destination.isExpanded = true
    return moveItems(items, { newParent: destination, newPriority: 0 })
  })
  if (!moved.length) {
    // Whoever writes goes on there.
    if (items[0] && areSelected) focusItemNameStart(rowToEdit(items[0]))
    sayImmovable(destination)
    return
  }
  if (!writesElsewhere(moved)) placeCaret?.()

  const { projectReference } = destination
  // The move becomes a step of undo when the picker finishes its batch.
  queueMicrotask(() => {
    const step = getNewestUndoStep()
    const undoMove = () => {
      // Saves typed text as a step of its own: the link promises to undo the move, and nothing that came after it.
      saveEditingContent()
      if (getNewestUndoStep() === step) undo()
    }
    ioc("messages").success(
      <>
        {`Item(s) moved to '${name}' `}
        {drawLink("View", () => zoomTo(projectReference))}
        <WhileNewest step={step}>{drawLink("Undo", undoMove)}</WhileNewest>
      </>,
      MESSAGE_TIME,
    )
  })
}

/** Undo would take back something else once the user has gone on. */
function WhileNewest({ step, children }: PropsWithChildren<{ step: OperationBatch | undefined }>) {
  useNotedState("undoRedo")
  return getNewestUndoStep() === step && children
}

const linkLook = {
  all: "unset",
  padding: "0 3px",
  textDecoration: "underline",
  cursor: "pointer",
  ...focusRing,
} as const

function drawLink(label: string, action: () => unknown) {
  const follow = () => {
    ioc("messages").hide()
    action()
  }
  return (
    <button type="button" className={cssClass(linkLook)} onMouseDown={keepFocus} onClick={follow}>
      {label}
    </button>
  )
}
