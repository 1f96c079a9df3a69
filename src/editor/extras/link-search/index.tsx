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
import { editsName } from "../../content"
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
  private escaped: Pair | undefined
  /** The pair that was opened last by typing. It stays so until something is written behind it, or in another text. */
  private typed: Pair | undefined
  /** Whether the list also opens when the caret comes into a pair that was there already. */
  protected readonly opensForOld: boolean = true

  respondToEdit({ editor }: { editor: Editor }): void {
    if (isDeleting) this.takeClosingBack(editor)
    if (!this.concerns(editor)) return
    if (!isDeleting) this.typed = closePair(editor, this.Target.enclosure) ?? this.typed
    // At once, and not with the caret move that follows: the next key may be Enter.
    this.follow(Editor.fromNode(editor.root) ?? editor, true)
  }

  respondToCaretMove({ editor }: { editor: Editor }): void {
    if (this.concerns(editor)) this.follow(editor)
  }

  escape(): void {
    const { editor } = this.target
    // Of a pair in a pair, too, or the next letter would open the other list.
    for (const popup of [LinkSearchPopup.instance(), MirrorSearchPopup.instance()]) {
      const target = popup === this ? this.target : new popup.Target(editor)
      popup.escaped = pairAt(editor, target.getMatch().index, popup.Target.enclosure)
    }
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
    return (
      this.opened() ||
      Boolean(this.escaped ?? this.typed) ||
      editor.root.textContent.includes(this.Target.enclosure.left)
    )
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

  private follow(editor: Editor, isEdit = false) {
    const isShown = this.opened() && this.target.editor === editor && !this.isClosing
    const target = isShown ? this.target : new this.Target(editor)
    const { index, text } = target.getMatch()
    const { enclosure } = this.Target
    const here = pairAt(editor, index, enclosure)
    const isAt = (pair?: Pair) => pair?.text === here.text && pair.number === here.number
    if (isEdit && this.typed && !isAt(this.typed)) {
      const next = pairAt(editor, getCaretInContent(editor.root).start, enclosure)
      if (this.typed.text !== next.text || this.typed.number < next.number) this.typed = undefined
    }
    if (isAt(this.escaped)) return
    this.escaped = undefined
    if (index < 0 || window.getSelection()?.getRangeAt(0).collapsed === false) {
      this.shutDown()
      return
    }
    if (isShown) {
      if (text !== this.shownText) this.redraw?.()
    } else if (
      editor.writable &&
      (isAt(this.typed) || (this.opensForOld && !isCode(text, plainTextIn(editor.root)[index - 1])))
    ) {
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
  // In "while ((c = get()))" Enter would take the code out.
  protected override readonly opensForOld = false
}

/** An opening pair of brackets, counted: undo draws its text anew, and what is mended in front of it moves it. */
interface Pair {
  /** The item's id, and whether it is the name. */
  text: string
  number: number
}

/** The pair that opens at the offset, or the next one. Without a match it equals no other. */
const pairAt = (editor: Editor, offset: number, { left }: Enclosure): Pair => ({
  text: `${editor.item?.id} ${editsName(editor.root)}`,
  number: offset < 0 ? Number.NaN : plainTextIn(editor.root).slice(0, offset).split(left).length,
})

/** "[[ -f a && -f b ]]", "x[[i]]", or something of several lines. */
const isCode = (match: string, before = "") => /^.. .* ..$|\n/.test(match) || /[\w)\]]/.test(before)

/** Types the closing pair behind an opening one that was just typed, unless it is there, and answers where that is. */
function closePair(editor: Editor, enclosure: Enclosure): Pair | undefined {
  const { left, right } = enclosure
  const text = plainTextIn(editor.root)
  const { start } = getCaretInContent(editor.root)
  if (!text.endsWith(left, start)) return undefined
  // What later lines close is theirs.
  if (!text.slice(start).split("\n", 1)[0]!.includes(right)) {
    editor.updateDebounced(content => content.insertAtCaret(right, { start, end: start }))
    editor.setCaret(start)
    noteTextAhead(editor.root, right)
  }
  return pairAt(editor, start - left.length, enclosure)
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
