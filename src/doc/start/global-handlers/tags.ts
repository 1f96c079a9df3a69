import { setCaretInContent, textBeforeContainer } from "../../../editor/caret"
import { saveContent } from "../../../editor/content/save-content"
import { setContentText } from "../../../editor/content/set-content-text"
import { Responders } from "../../../editor/signals"
import { guides } from "../../../org/ports/guides"
import { onClickOrTap } from "../../screen/pointer/tap"
import { type ContentElement, getProjectReferenceFromElement } from "../../screen/rows"
import { toggleTagInSearch } from "../../search/actions"
import { contentTextFromElement } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"
import { burst } from "./burst"

const TAG = ".contentTag"
const HOVERED = "contentTagDeleteHover"

/** With this modifier a click on a tag deletes it instead of searching for it. */
const deletesTag = (event: Partial<MouseEvent>) => event.altKey || (event.metaKey && !event.ctrlKey)

let hovered: HTMLElement | undefined

/** Clicks on tags search for them, or delete them. */
export function installTagHandlers(): void {
  const on = (type: string, react: (tag: HTMLElement, event: MouseEvent) => void) =>
    document.addEventListener(type, event => {
      const tag = (event.target as Element).closest?.<HTMLElement>(TAG)
      if (tag) react(tag, event as MouseEvent)
    })
  // The caret stays where it is.
  on("mousedown", (_, event) => event.preventDefault())
  on("mouseover", (tag, event) => {
    hovered = tag
    tag.classList.toggle(HOVERED, Boolean(deletesTag(event)))
  })
  on("mouseout", tag => {
    hovered = undefined
    tag.classList.remove(HOVERED)
  })
  on("click", () => void Responders.send({ signal: "Click" }))
  onClickOrTap(TAG, {
    event(event) {
      this.classList.add("tapped")
      if (deletesTag(event as MouseEvent)) {
        deleteTag(this)
        return
      }
      toggleTagInSearch(tagText(this), this)
      guides.fireTrackerEvent("tagClicked")
    },
  })
}

/** Marks the tag under the pointer while the modifier is held. */
export function showTagDeletion(isModifierHeld: boolean): void {
  if (hovered?.closest(".selected")) hovered.classList.toggle(HOVERED, isModifierHeld)
}

function deleteTag(tag: HTMLElement) {
  const content = tag.closest<ContentElement>(".content")
  if (!content || getProjectReferenceFromElement(content).isReadOnly()) return
  const text = contentTextFromElement([content])
  const start = textBeforeContainer(content, tag, 0).text.length
  const after = text.getPlainText().slice(start)
  if (!after.startsWith(tagText(tag))) return
  const end = start + tagText(tag).length + /^[ \t]*/.exec(after.slice(tagText(tag).length))![0].length

  burst(tag)
  // Set before the step as well: undo brings the caret back to where it is now.
  setCaretInContent(content, start)
  changeOutline(() => {
    setContentText(content, text.substring(0, start).concatenate(text.substring(end)).getText())
    saveContent(content)
    setCaretInContent(content, start)
  })
}

function tagText(tag: HTMLElement): string {
  return tag.textContent ?? ""
}
