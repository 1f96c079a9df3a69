import { useEffect } from "react"
import type { Item } from "../../../doc/classes/item"
import { LocationPickerPopup } from "../../../doc/search/picker/location-picker"
import { createItemAt, itemAt } from "../../../doc/search/picker/recent-locations"
import { registerGlobalComponent } from "../../../doc/shell/root/app-root"
import { changeOutline } from "../../../doc/undo/change-outline"
import { hooks } from "../../../metal/registries"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { FocusWithin } from "../../../org/kit/primitives/focus-within"
import { getCaretInContent, getTextAhead, noteTextAhead, plainTextIn } from "../../caret"
import { Editor } from "../../core"
import { PopupController, type Responder, Responders } from "../../signals"
import { useVisiblePopup } from "../links/teaser"
import { type Enclosure, type EnclosureTarget, LinkSearchTarget, MirrorSearchTarget } from "./enclosure-target"

/** Typing "[[" searches for an item to link to, "((" for one to mirror. */
export function installInlineSearch(): void {
  const popups = [LinkSearchPopup.instance(), MirrorSearchPopup.instance()]
  hooks.middleware("editor:input", (input, next) => {
    isDeleting = input.deleting !== undefined
    next(input)
    isDeleting = false
    // A syllable that is being composed may change where the caret stays.
    if (input.composition) for (const popup of popups) popup.respondToCaretMove(input)
  })
  for (const popup of popups) {
    Responders.register(popup)
    const view = <InlineSearchView popup={popup} />
    registerGlobalComponent(() => view)
  }
}

/** The edit under way takes text away. If that closed a pair again, Delete could never remove the closing brackets. */
let isDeleting = false

abstract class SearchPopup extends PopupController<EnclosureTarget> implements Responder {
  abstract readonly Target: { new (editor: Editor): EnclosureTarget; enclosure: Enclosure }
  abstract readonly analyticsPrefix: string
  /** Draws the picker with the text as it is now. Opening again would draw the whole page for every letter. */
  redraw: (() => void) | undefined
  private shownText = ""
  private isClosing = false
  /** The pair in which the list was closed. It stays so until the caret has left the pair. */
  private escaped: { root: Element; index: number } | undefined

  respondToEdit({ editor }: { editor: Editor }): void {
    if (isDeleting) this.takeClosingBack(editor)
    if (!this.concerns(editor)) return
    if (!isDeleting) closePair(editor, this.Target.enclosure)
    // At once, and not with the caret move that follows: the next key may be Enter.
    this.follow(Editor.fromNode(editor.root) ?? editor)
  }

  respondToCaretMove({ editor }: { editor: Editor }): void {
    if (this.concerns(editor)) this.follow(editor)
  }

  escape(): void {
    const { editor } = this.target
    this.escaped = { root: editor.root, index: this.target.getMatch().index }
    this.shutDown()
  }

  respondToBlur(): void {
    this.escaped = undefined
    if (this.closed()) return
    this.isClosing = true
    this.requestClose()
  }

  /** Runs for every letter typed anywhere, so it looks at the raw text only. */
  private concerns(editor: Editor): boolean {
    return this.opened() || this.escaped !== undefined || editor.root.textContent.includes(this.Target.enclosure.left)
  }

  /** Whoever takes the opening pair back doesn't want the closing one, either. */
  private takeClosingBack(editor: Editor) {
    const closing = getTextAhead(editor.root)
    if (!closing || !this.Target.enclosure.right.endsWith(closing)) return
    if (new this.Target(editor).getMatch().index >= 0) return
    const { start } = getCaretInContent(editor.root)
    editor.updateDebounced(text => text.insertAtCaret("", { start, end: start + closing.length }))
    editor.setCaret(start)
  }

  private follow(editor: Editor) {
    const isShown = this.opened() && this.target.editor === editor && !this.isClosing
    const target = isShown ? this.target : new this.Target(editor)
    const { index, text } = target.getMatch()
    if (index >= 0 && this.escaped?.root === editor.root && this.escaped.index === index) return
    this.escaped = undefined
    if (index < 0 || window.getSelection()?.getRangeAt(0).collapsed === false) {
      this.shutDown()
      return
    }
    if (isShown) {
      if (text !== this.shownText) this.redraw?.()
    } else if (editor.writable) {
      this.isClosing = false
      this.openGently({ for: target })
    }
    this.shownText = text
  }
}

class LinkSearchPopup extends SearchPopup {
  static override stateKey = "LINK_SEARCH_POPUP"
  readonly Target = LinkSearchTarget
  readonly analyticsPrefix = "Backlinks"
}

class MirrorSearchPopup extends SearchPopup {
  static override stateKey = "MIRROR_SEARCH_POPUP"
  readonly Target = MirrorSearchTarget
  readonly analyticsPrefix = "Mirrors"
}

/** Types the closing pair behind an opening one that the caret has just passed. */
function closePair(editor: Editor, { left, right }: Enclosure) {
  const text = plainTextIn(editor.root)
  const { start } = getCaretInContent(editor.root)
  if (!text.endsWith(left, start) || text.includes(right, start)) return
  editor.updateDebounced(content => content.insertAtCaret(right, { start, end: start }))
  editor.setCaret(start)
  noteTextAhead(editor.root, right)
}

function InlineSearchView({ popup }: { popup: SearchPopup }) {
  const redraw = useRedraw()
  useEffect(() => {
    popup.redraw = redraw
  }, [popup, redraw])
  const target = useVisiblePopup(popup)
  const item = target?.item
  if (!target || !item) return null

  const choose = (find: () => Item | undefined) => {
    const { range } = target
    popup.shutDown()
    if (!range) return
    changeOutline(() => {
      const chosen = find()
      if (chosen) target.insert(chosen, range)
    })
  }
  return (
    <FocusWithin onFocusEnter={() => popup.lock.arm()} onFocusLeave={() => target.editor.focused || popup.shutDown()}>
      <LocationPickerPopup
        forItem={item}
        position={popup.position}
        getFilter={() => target.getInnerText()}
        headerText={target.headerText}
        subActionName={target.subActionName}
        analyticsPrefix={popup.analyticsPrefix}
        onAction={location => choose(() => itemAt(location))}
        onSubAction={(location, name) => choose(() => createItemAt(location, name, [{ nm: "" }]))}
        onClose={() => popup.escape()}
      />
    </FocusWithin>
  )
}
