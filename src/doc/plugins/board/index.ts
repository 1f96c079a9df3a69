/*
 * Makes the board layout known, adds it to the type picker and the slash commands, and answers the
 * two scroll hooks. Both menu entries open the children everywhere, but only the slash command
 * sets the type itself; the picker entry just names it in `layoutModeKey`.
 */
import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"
import { isBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import { setTypeAtCaret } from "../../commands/items"
import { expandChildrenEverywhere } from "../../layouts"

/** Offers the type "Board", and says which lists of a board scroll. Its columns and cards are drawn by `doc/ui`. */
const boardProvider: Provider = {
  name: "doc/plugins/board",

  register(app) {
    ioc("layouts").add("board", true)
    app.resolver("item-type-picker:board", () => ({
      label: "Board",
      icon: "columns",
      layoutModeKey: "board",
      onSelect: expandChildrenEverywhere,
    }))
    app.resolver("slash.commands:board", () => ({
      group: "Type",
      label: "Board",
      icon: "columns",
      execute({ items: [item] }) {
        expandChildrenEverywhere(item)
        setTypeAtCaret(item, "board")
      },
    }))

    // A column scrolls up and down, so its parent is asked; the board itself scrolls sideways.
    // Whatever is no board goes on to `next`.
    hooks.middleware("item:is-scrollable-container:vertical", ({ item }, next) => showsAsBoard(item.parent) || next())
    hooks.middleware("item:is-scrollable-container:horizontal", ({ item }, next) => showsAsBoard(item) || next())
  },
}

export default boardProvider

const showsAsBoard = (item: Item | null) => item !== null && isBoard(item) && ioc("layouts").canRender("board", item)
