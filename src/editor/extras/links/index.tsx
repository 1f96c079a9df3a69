/*
 * Connects links to the editor through one provider: styles, paste, clicks, keys, the formatting
 * button, the form and the teaser. Three ways lead to a link. A pasted address goes through
 * pasteAddress, while the key and the button go through LinkPopup, which works on a LinkSpan taken
 * from the caret. Each handler reports whether it used the event, so that what it turns down
 * reaches the next one.
 */
import { addressToStore } from "../../../doc/commands/location"
import { AttributeType } from "../../../doc/text/attribute-registry"
import { changeOutline } from "../../../doc/undo/change-outline"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { watchRender } from "../../../org/state/render-watchers"
import { isUrl } from "../../../org/text/find-urls"
import { isScriptAddress } from "../../../org/util/link-address"
import type { Caret, Editor } from "../../core"
import { Responders } from "../../signals"
import { type FormattingControl, FormattingControls, tooltipWithKeys } from "../formatting"
import { installInlineSearch } from "../link-search"
import { InternalLink } from "./internal-link"
import { installLinkClicks } from "./link-clicks"
import { LinkForm, LinkPopup, LinkTeaserPopup, withScheme } from "./link-popup"
import { insertLinkTo, LinkSpan } from "./link-span"
import { addLinkStyles, putOutsideLinkColor } from "./link-styles"
import { installStatusLine } from "./status-line"
import { createTeaser } from "./teaser"

/** Links in names and notes: making, editing and following them. */
const linksProvider: Provider = {
  name: "editor/links",

  register(app) {
    watchRender(putOutsideLinkColor, ({ settings }, theme) => [theme, settings.same_color_for_links])
    hooks.before("editor:css", ({ rules, theme }) => addLinkStyles(rules, theme))
    hooks.middleware("editor:paste", (value, next) => {
      // Trimmed because pasteAddress turns down any text with white space in it: " a.org " still
      // becomes a link.
      const isLinked = pasteAddress(value.editor, value.event.clipboardData.getData("text/plain").trim())
      return isLinked ? value.event.preventDefault() : next(value)
    })
    installLinkClicks()
    if (!platformFlags.mobileLayout) installStatusLine()
    Responders.register({ respondToKeyDown: ({ editor, shortcut }) => pressKey(editor, shortcut) })
    FormattingControls.register(LinkControl)

    app.resolver("link:editor", () => ({
      popup: LinkPopup.instance(),
      form: span => <LinkForm span={span as LinkSpan} />,
    }))
    const LinkTeaser = createTeaser(LinkTeaserPopup.instance())
    const teaser = <LinkTeaser />
    uiDecorators.decorate("app:link-teaser", (props, next) => (
      <>
        {next(props)}
        {teaser}
      </>
    ))

    installInlineSearch()
  },
}

export default linksProvider

/** True when the key is used up. */
function pressKey(editor: Editor, shortcut: string | null): boolean {
  if (shortcut === "alt+return") {
    linkAt(editor.caret)?.link.open()
    // The link has been opened, yet the key counts as unused, so other responders still get it.
    return false
  }
  const edits = shortcut === "meta+k" || (shortcut === "ctrl+k" && !platformFlags.macOS)
  if (!edits || editor.readonly) return false
  const { caret } = editor
  const span = linkAt(caret)
  // With a caret in a link the form edits that link. Otherwise openForCaret returns false when
  // nothing is selected or the selection touches a link, and the key stays free for others.
  return span ? LinkPopup.instance().openForcefully({ for: span }) : LinkPopup.instance().openForCaret(caret)
}

/**
 * Only a collapsed caret has a link here; a selection never does, even inside one.
 */
const linkAt = (caret: Caret) => (caret.collapsed() && LinkSpan.targetedIn(caret) ? LinkSpan.from(caret) : undefined)

/** An address links the selected text; an item's address brings that item's name. False for any other paste. */
function pasteAddress(editor: Editor, text: string): boolean {
  // Most pastes are prose, some of them long.
  if (/\s/.test(text) || !isUrl(text) || isScriptAddress(text) || editor.readonly) return false
  const href = withScheme(text)
  const { caret } = editor
  if (caret.stretched()) {
    changeOutline(() => caret.format(AttributeType.Link, { href: addressToStore(href, caret.text.inside) }))
    return true
  }
  // Without a selection only an item's address is handled. An unknown id or a deleted item gives
  // no item, so the result is false and the ordinary paste goes ahead.
  const item = InternalLink.from(href)?.target
  // Text and caret change in one step, with the caret at the end of the inserted name.
  if (item) changeOutline(() => editor.setCaret(insertLinkTo(item, href, editor, caret).end))
  return Boolean(item)
}

class LinkControl implements FormattingControl {
  icon = () => "link"
  tooltip = () => tooltipWithKeys("Link", "K")
  activated = () => false
  /**
   * The same check that openForCaret makes first.
   */
  disabledFor = (caret: Caret) => !LinkPopup.instance().canOpenForCaret(caret)
  onClick = (caret: Caret) => void LinkPopup.instance().openForCaret(caret)
}
