import { memo } from "react"
import { keepWriting } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { watchRender } from "../../../org/state/render-watchers"
import type { Item } from "../../classes/item"
import { toggleComplete } from "../../commands/completion"
import { canToggleTypeOfSelection, setTypeAtCaret, toggleTypeForSelection } from "../../commands/items"
import { SHORTCUT_TO_DO } from "../../commands/shortcuts"
import { isFeatureOn } from "../../features/feature"
import { readItemType } from "../../layouts"
import { putTodoStyles } from "./styles"

/** Items with a check box that completes them. */
const todoProvider: Provider = {
  name: "doc/plugins/todo",

  register(app) {
    const entry = { label: "To-do", icon: "list-check" } as const
    const track = () => trackAppEvent("To-do: Check item created")
    app.resolver("todo:toggle-selection", () => toggleTodoForSelection)
    app.resolver("slash.commands:todo", () => ({
      ...entry,
      group: "Type",
      aliases: ["check", "task", "todo"],
      available: isOn,
      // Chosen on an item that is a to-do already, the command turns it back into a plain bullet.
      execute: ({ items: [item] }) => setTypeAtCaret(item, isTodo(item) ? "bullets" : "todo"),
    }))
    app.resolver("item-type-picker:todo", () => ({
      ...entry,
      layoutModeKey: "todo",
      hidden: item => !isOn() || item.isRoot === true,
      onSelect: track,
    }))
    app.resolver("item-selection-menu:todo", () => ({
      label: entry.label,
      shortcut: SHORTCUT_TO_DO,
      hidden: () => !isOn() || !canToggleTypeOfSelection(),
      onSelect() {
        toggleTodoForSelection()
        track()
      },
    }))

    // A page's root gets no box from here. Whatever isn't handled goes on to next(), so other
    // prefixes still get their turn.
    uiDecorators.decorate("item:prefix", ({ item }, next) =>
      isTodo(item) && isOn() && !item.isRoot ? (
        <TodoCheckbox item={item} isCompleted={item.isCompleted} isReadOnly={item.isReadOnly()} />
      ) : (
        next()
      ),
    )
    hooks.before("item:classes", ({ item, classes }) => {
      if (isTodo(item) && isOn() && isFeatureOn("keep_checkmarks_for_complex_item")) classes.push("keeps-bullet")
    })
    watchRender(putTodoStyles, (_state, theme) => [theme])
  },
}

export default todoProvider

/**
 * The provider above may use these constants, since its callbacks run after the whole module has
 * been evaluated.
 */
const isOn = () => isFeatureOn("check")
const isTodo = (item: Item) => readItemType(item) === "todo"

/**
 * Checks the feature itself, because the resolver hands this function out without the menu's
 * hidden test.
 */
function toggleTodoForSelection() {
  if (isOn()) toggleTypeForSelection("todo")
}

/**
 * The memo compares props one by one. A change that leaves the item the same object reaches the
 * box only through the two flags, so they are passed beside it.
 */
interface CheckboxProps {
  item: Item
  isCompleted: boolean
  isReadOnly: boolean
}

/** React writes an input's attributes with every drawing, and the row is drawn whenever anything below it changes. */
const TodoCheckbox = memo(function Checkbox({ item, isCompleted, isReadOnly }: CheckboxProps) {
  return (
    <input
      className={isCompleted ? "item-checkbox checked" : "item-checkbox"}
      type="checkbox"
      aria-label="Completed"
      tabIndex={-1}
      checked={isCompleted}
      disabled={isReadOnly}
      // With the focus on the box, typing and undo would go nowhere. From the text, Ctrl+Enter does what a click does.
      onMouseDown={keepWriting}
      onChange={() => void toggleComplete([item])}
    />
  )
})
