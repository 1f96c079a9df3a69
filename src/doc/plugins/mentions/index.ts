import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { Theme } from "../../../org/kit/style/theme"
import { watchRender } from "../../../org/state/render-watchers"
import { getUserIdText } from "../../../org/user/user-readers"
import { getUserNames, type MentionData, mentionMarkup } from "../../collaboration"
import { MentionTarget, UnknownMention } from "../../collaboration/mention-targets"
import { redrawWhenNamesChange } from "../../collaboration/redraw-names"
import { onClickOrTap } from "../../screen/pointer/tap"
import { toggleTagInSearch } from "../../search/actions"
import { getActiveSearchQuery } from "../../search/tree/active-search"
import { Attribute, type ReadableElement, registerAttribute } from "../../text/attribute-registry"
import { AtTagControl, installMentionInput, registerSuggestions } from "./mention-input"

declare module "../../../metal/keys" {
  interface HookValues {
    "mention:resolve": MentionData
  }
  interface HookAnswers {
    "mention:resolve": MentionTarget
  }
}

/** People in names and notes: typed after "@", shown as chips, searched for by a click. */
const mentionsProvider: Provider = {
  name: "doc/plugins/mentions",

  register(app) {
    registerAttribute("Mention", MentionAttribute, { isAtomic: true })
    hooks.guard("mention:resolve")
    hooks.middleware("mention:resolve", ({ id, by, ts }, next) => {
      const name = id ? getUserNames().get(id) : undefined
      return id && name ? new MentionTarget(id, name, () => ({ by, ts })) : next()
    })
    hooks.middleware("content:test", (value, next) => next({ ...value, selectors: `${value.selectors}, mention` }))
    redrawWhenNamesChange("mention")
    registerSuggestions()
    app.resolver("mobile-accessory:at-tag", () => AtTagControl)
    watchRender(putMentionStyles, (_state, theme) => [theme])
  },

  boot() {
    installMentionInput()
    onClickOrTap("mention.mention", {
      event(event) {
        event.preventDefault()
        event.stopPropagation()
        this.classList.add("tapped")
        toggleTagInSearch(`@:${this.id}`, this)
      },
    })
    // As with tags, the caret stays where it is: in a row that takes the focus the chip may be drawn anew before the click.
    document.addEventListener("mousedown", event => {
      if (event.target instanceof Element && event.target.closest("mention.mention")) event.preventDefault()
    })
  },
}

export default mentionsProvider

/** Only the person's id is stored. The name is looked up whenever the text is drawn. */
class MentionAttribute extends Attribute {
  override matchesElement(element: ReadableElement) {
    return element.tagName.toLowerCase() === "mention"
  }

  override dataByElement(element: ReadableElement): [number, MentionData] {
    const [id, by, ts] = ["id", "by", "ts"].map(name => element.getAttribute(name))
    return [this.value, { id: id ?? element.getAttribute("data-id"), by, ts }]
  }

  override toElement({ id, by, ts }: MentionData) {
    const data = { id, ...(by && { by }), ...(ts && { ts }) }
    const element = resolve(data).toEditorHtml()
    if (isSearchedFor(id)) element.classList.add("fullMatch")
    return element
  }

  override toMarkup(data: MentionData) {
    return mentionMarkup(data)
  }

  override toPlainText(data: MentionData) {
    return `@${resolve(data).text}`
  }
}

const resolve = (data: MentionData) => hooks("mention:resolve", data, () => new UnknownMention(data))

function isSearchedFor(id: MentionData["id"]): boolean {
  const terms = getActiveSearchQuery()?.displayString.split(/\s+/) ?? []
  return terms.some(term => term === `@:${id}` || (term === "@:me" && id === getUserIdText()))
}

function putMentionStyles(theme: Theme) {
  putGlobalStyle("mention.mention", {
    // A name is somebody else's text: it may be of any length, and may try to turn the line around.
    display: "inline-block",
    maxWidth: "100%",
    boxSizing: "border-box",
    unicodeBidi: "isolate",
    padding: "0 .4em",
    borderRadius: ".7em",
    lineHeight: 1.35,
    background: theme.sharing,
    cursor: "pointer",
    ".at-sign::before": { content: "'@'", opacity: 0.6 },
    "&:hover": { textDecoration: "underline" },
    // An inset shadow, since a note of one line cuts off what lies around it.
    "&.fullMatch": { boxShadow: `inset 0 0 0 2px ${theme.headerButtonColorOn}` },
    ".project.done > .name &, .project.done > .notes &": { textDecoration: "line-through", opacity: 0.6 },
  })
}
