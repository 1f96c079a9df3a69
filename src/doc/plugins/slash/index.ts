import { Caret, Editor } from "../../../editor/core"
import type { SuggestGroup, SuggestOption } from "../../../editor/extras/suggest"
import type { TextSymbol } from "../../../editor/nodes"
import type { Provider } from "../../../metal/app"
import { appConfig, hooks, ioc } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { reportLog } from "../../../org/errors/report"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { Theme } from "../../../org/kit/style/theme"
import { watchRender } from "../../../org/state/render-watchers"
import { isFeatureOn } from "../../features/feature"
import { canSetItemType, type SlashCommand, type SlashContext } from "../../layouts"
import { getMainProjectTree } from "../../lookups/open-trees"
import { getCurrentBatch } from "../../operations/current-batch"
import { clearItemUnsaved } from "../../operations/item-data"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"

type SlashKey = `slash.commands:${string}`

declare module "../../layouts/entries" {
  interface SlashMenu extends SlashMenuService {}
}

/** A "/" that stands alone opens a menu of the commands that other features register. */
const slashProvider: Provider = {
  name: "doc/plugins/slash",

  register(app) {
    app.resolver("slash", () => new SlashMenuService())
    hooks.group(
      () => isFeatureOn("slash-command"),
      group =>
        group.plug({
          "editor:input"(input, next) {
            // Every letter comes by here, so the caret is only looked for after a "/".
            const isSlash = input.event.data === "/"
            // Taking the "/" out of a composition would end it, and the input method would insert a second one.
            return (isSlash && !input.composition && openMenuAt(input.symbol(), input.editor)) || next()
          },
          "editor:compositionend"({ editor, event }, next) {
            next()
            if (event.data === "/" && !ioc("suggest").ui) openMenuAt(Caret.current?.symbol?.prev, editor)
          },
        }),
    )
    hooks.before("app:init", () => ioc("slash").load().catch(reportLog))
    watchRender(putInputStyle, (_state, theme, font) => [theme, font])
  },
}

export default slashProvider

export class SlashMenuService {
  readonly commands = new SlashCommandRegistry()
  discovered = true

  async load(): Promise<void> {
    if ((await readStored()).discovered !== true) this.discovered = false
  }

  async discover(): Promise<void> {
    this.discovered = true
    const stored = await readStored()
    // On the page of a shared list the root is somebody else's item.
    if (stored.discovered === true || getMainProjectTree().isShared()) return
    await ioc("user").storage.sync.set({ slash: { ...stored, discovered: true } })
  }
}

async function readStored(): Promise<{ discovered?: unknown }> {
  const { slash } = await ioc("user").storage.sync.get(["slash"])
  return typeof slash === "object" && slash !== null ? slash : {}
}

/** False when the typed character opens no menu. */
function openMenuAt(typed: TextSymbol | undefined, editor: Editor): boolean {
  const slash = typed?.is("/")?.standaloneOrOnTheBegin
  if (!slash || editor.readonly) return false
  // Behind a link it begins a text node, too, but goes on with the address.
  if (slash.prev?.node.parentElement?.closest("a")) return false
  const { root } = editor
  // Text may be saved while the menu is open. In one batch with its removal, undo never brings a typed "/board" back.
  const isOwnBatch = !isInOperationBatch()
  if (isOwnBatch) startOperationBatch(true)
  const batch = getCurrentBatch()
  trackAppEvent("Slash: Show pop-up menu")
  ioc("slash").discover().catch(reportLog)

  ioc("suggest").for(slash, {
    prefix: "/",
    strict: true,
    input: { className: "slash-input" },
    options: { search: ({ term }) => findCommands(term.slice(1)) },
    disarm() {
      try {
        if (root.editor) settle(root.editor)
      } finally {
        // Whatever opens a batch of its own meanwhile finishes this one.
        if (isOwnBatch && getCurrentBatch() === batch) finishOperationBatch()
      }
    },
  })
  return true
}

function settle(editor: Editor) {
  if (editor.focused) editor.refresh()
  // Marked as unsaved, even a text that is as it was would be written, and leave a step of undo that changes nothing.
  const { item } = editor
  if (item) clearItemUnsaved(item)
  editor.save()
}

function findCommands(term: string): SuggestGroup[] {
  const { commands } = ioc("slash")
  const item = Editor.focusedInstance?.item
  const toOption = (key: SlashKey): SuggestOption | [] => {
    const command = ioc.maybe(key)
    if (!command || command.available?.(item) === false || (term && !commands.test(command, term))) return []
    if (command.group === "Type" && item && !canSetItemType(item)) return []
    const { label, icon, clarifyingText } = command
    return { name: label, icon, clarifyingText, select: ({ node }) => choose(key, label, node) }
  }
  const menu = appConfig("slash")?.menu ?? []
  return menu.map(({ name, cmds }) => ({ name, options: (cmds as SlashKey[]).flatMap(toOption) }))
}

function choose(key: SlashKey, label: string, node: HTMLElement) {
  const item = Editor.fromNode(node)?.item
  // Else a command that saves the name, deletes the item or opens a dialog would leave "/board" in it.
  ioc("suggest").ui?.disarm("Slash: A command was chosen, disarming...", false)
  trackAppEvent(`Slash: "${label}" button clicked`)
  if (item) ioc("slash").commands.execute(key, { items: [item] })
}

function putInputStyle(theme: Theme, font: FontMetrics) {
  putGlobalStyle(".slash-input", {
    padding: "1px 3px",
    borderRadius: 4,
    backgroundColor: theme.gray6,
    lineHeight: `${font.slashInputLineHeight}px`,
  })
  putGlobalStyle(".root > .name > .content .slash-input", {
    lineHeight: `${font.rootSlashInputLineHeight}px`,
    height: font.rootSlashInputLineHeight - 2,
  })
}

class SlashCommandRegistry {
  execute(key: SlashKey, context: SlashContext): void {
    ioc(key).execute(context)
  }

  /** The term's characters occur in the label or an alias in their order, the first of them at the edge of a word. */
  test({ label, aliases = [] }: Pick<SlashCommand, "label" | "aliases">, term: string): boolean {
    if (/^\s/.test(term)) return false
    const wanted = term.toLowerCase()
    return [label, ...aliases].some(text => holdsInOrder(text.toLowerCase(), wanted))
  }
}

function holdsInOrder(text: string, term: string): boolean {
  let at = [...text.matchAll(/\b/g)].find(({ index }) => text[index] === term[0])?.index ?? -1
  for (let place = 1; place < term.length && at >= 0; place++) at = text.indexOf(term[place]!, at + 1)
  return at >= 0
}
