import type { FunctionComponent } from "react"
import { getCaretInContent, passBlank, rangeForOffsets } from "../../../editor/caret"
import { insertAccessoryText, noteCaretBeforeEdit } from "../../../editor/content"
import { Caret, type Editor, type EditorInputEvent } from "../../../editor/core"
import type { SuggestGroup } from "../../../editor/extras/suggest"
import { DomNode, type TextSymbol } from "../../../editor/nodes"
import type { HookStep } from "../../../metal/keys"
import { hooks, ioc } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon } from "../../../org/kit/icons/icon"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { shell } from "../../../org/ports/shell"
import { getUserDisplayName, isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { canHaveUpdates, getParticipants, isEmailKey } from "../../collaboration"
import {
  AtTagSuggestion,
  type MentionOption,
  SuggestedMention,
  writtenNowIn,
} from "../../collaboration/mention-targets"
import { getTagAutocompleter } from "../../tagging/tag-autocompleter"

interface MentionSection {
  text: string
  options: MentionOption[]
}

declare module "../../../metal/keys" {
  interface HookValues {
    /** `term` is what was typed after the "@". */
    "mention:suggest": { term: string }
  }
  interface HookAnswers {
    "mention:suggest": MentionSection[]
  }
  interface Services {
    "mobile-accessory:at-tag": FunctionComponent<{ onClick(): void }>
  }
}

/** The text that had the caret last. */
let lastFocused: Editor | undefined
/** Where a known tag, typed in full, has ended the input. The next letter may make another of it. */
let endedIn: Editor | undefined

/** People first, then the tags that begin with "@". */
export function registerSuggestions(): void {
  hooks.middleware("mention:suggest", ({ term }, next) => {
    const item = lastFocused?.root?.isConnected ? lastFocused.item : undefined
    return item && canHaveUpdates(item) ? [{ text: "People", options: findPeople(item, term) }, ...next()] : next()
  })
  hooks.middleware("mention:suggest", ({ term }, next) => {
    const known = getTagAutocompleter()
    const tags = known.isComplete(`@${term}`) ? [] : known.getAutocompleteTags(term === "*" ? "@" : `@${term}`)
    return [...next(), { text: "Tags", options: tags.map(({ tag }) => new AtTagSuggestion(tag.slice(1))) }]
  })
}

export function installMentionInput(): void {
  hooks.middleware("editor:focus", ({ editor }, next) => {
    lastFocused = editor
    return next()
  })
  hooks.middleware("editor:input", (input, next) => (opensInput(input, next) ? undefined : next()))
  // Taking the "@" out of a composition would end it, and the input method would insert a second one.
  hooks.middleware("editor:compositionend", ({ editor, event }, next) => {
    next()
    const typed = event.data === "@" && !ioc("suggest").ui && Caret.current?.symbol?.prev?.is("@")?.spaced
    if (typed && takesMentions(editor)) openInput(editor, typed)
  })
  hooks.middleware("mobile-controls:tap", tapAtControl)
}

/** The "@" of the touch keyboard's bar. */
export function AtTagControl({ onClick }: { onClick(): void }) {
  const look = { minWidth: 40, height: 44, padding: 0, border: "none", background: "none", color: "inherit" }
  return (
    <button
      type="button"
      aria-label="Mention"
      className={cssClass({ ...look, flexShrink: 0, fontSize: 18 })}
      // The caret and the soft keyboard stay.
      onMouseDown={keepFocus}
      onClick={onClick}
    >
      <Icon icon="at" />
    </button>
  )
}

function findPeople(item: Item, term: string): SuggestedMention[] {
  const fits = (name: string) => term === "*" || name.toLowerCase().startsWith(term.toLowerCase())
  const suggest = (id: string, name: string) => new SuggestedMention(id, name, writtenNowIn(item))
  const me = String(item.projectTreeOrThrow.userId)
  const others = [...getParticipants(item)]
    .filter(([id, name]) => id !== me && fits(name))
    .map(([id, name]) => suggest(id, name))
  // People who are only invited have no user id yet, so they can't be chosen.
  for (const person of others) person.disabled = isEmailKey(person.id)
  // Offered from the first letter of "me" on: a search without results would end the input.
  const myself =
    isLoggedIn() && ("me".startsWith(term) || fits(getUserDisplayName())) ? [suggest(me, getUserDisplayName())] : []
  return [...others.filter(({ disabled }) => !disabled), ...myself, ...others.filter(({ disabled }) => disabled)]
}

function opensInput(input: EditorInputEvent, write: () => void): boolean {
  const { editor } = input
  // Every letter comes by here, and finding the caret costs more than all else.
  const isAtSign = input.event.data === "@" && !input.composition
  const changesTag = input.deleting || (endedIn === editor && !isAtSign && !input.composition)
  endedIn = undefined
  const findSource = () => (changesTag ? input.closest(isAtTag) : isAtSign && input.symbol()?.is("@")?.spaced)
  if (!findSource() || !takesMentions(editor)) return false
  // It takes the format that was chosen for it.
  if (isAtSign) write()
  const source = findSource()
  if (!source) return true

  const { end } = getCaretInContent(editor.root)
  openInput(editor, source)
  if (changesTag) {
    // The input takes the caret to its end, but the user may be writing in the middle of the tag.
    const { endContainer, endOffset } = rangeForOffsets(editor.root, end, end)
    window.getSelection()?.collapse(endContainer, endOffset)
    // Without anything to offer the input ends again. What is deleted may be replaced by something that fits.
    if (!input.deleting || endedIn) ioc("suggest").ui?.searchAgain()
  }
  return true
}

const isAtTag = (element: Element) => element.matches(".contentTag[data-val^='@']") && element.textContent[0] === "@"

const takesMentions = ({ item }: Editor) => item !== undefined && !item.isReadOnly() && canHaveUpdates(item)

const tapAtControl: HookStep<"mobile-controls:tap"> = ({ controlKey }, next) => {
  // A second tap would end the input that the first one has opened.
  if (controlKey === "at-tag" && ioc("suggest").ui?._term !== "@") insertAccessoryText("@")
  return next()
}

function openInput(editor: Editor, source: DomNode | TextSymbol) {
  const { root } = editor
  // Once, not for each letter: the half-typed tag is saved meanwhile, and must not be offered.
  getTagAutocompleter().prepareCaches(root)
  // The editor hears nothing of this input, and nothing else would mark the text as unsaved.
  editor.saveDebounced()
  ioc("suggest").for(source, {
    prefix: "@",
    solid: true,
    strict: true,
    input: { className: "mention-input" },
    options: { search: ({ term }) => findOptions(editor, term.slice(1)) },
    disarm() {
      if (root.editor?.focused) root.editor.refresh()
    },
  })
}

function findOptions(editor: Editor, term: string): SuggestGroup[] {
  endedIn = getTagAutocompleter().isComplete(`@${term}`) ? editor : undefined
  return hooks("mention:suggest", { term }, () => []).map(({ text, options }) => ({
    name: text,
    options: options.map(option => ({
      name: option.text,
      icon: option.avatar ? <Avatar name={option.text} /> : undefined,
      disabled: option.disabled,
      select: ({ node }) => choose(editor, node, option),
    })),
  }))
}

function choose(editor: Editor, input: HTMLElement, option: MentionOption) {
  noteCaretBeforeEdit(editor.root)
  const chosen = DomNode.wrap(input).replace(option.toEditorHtml())!
  chosen.symbol?.prev?.propping?.ensure(" ")
  chosen.symbol?.maybe.next.ensure(" ").focus.after()
  // Counted from the end, the place survives the redraws that add and drop guard characters before the chip.
  const rest = editor.textAfterCaret.length
  hooks("monolith:inject", { node: chosen }, undefined)
  ioc("suggest").ui?.disarm("Mentions: An option was chosen, disarming...")
  editor.save()
  shell.drawNow()
  if (editor.focused) passBlank(editor.root, editor.plainText.length - rest - 1)
}

function Avatar({ name }: { name: string }) {
  const theme = useTheme()
  const look = cssClass({
    display: "inline-block",
    width: 18,
    borderRadius: "50%",
    background: theme.sharing,
    color: theme.defaultFontColor,
    fontSize: 10,
    fontWeight: 600,
    lineHeight: "18px",
    verticalAlign: 1,
  })
  return (
    <span aria-hidden className={look}>
      {[...name][0]?.toUpperCase()}
    </span>
  )
}
