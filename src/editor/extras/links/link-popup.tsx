import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react"
import { addressForOthers, addressToStore } from "../../../doc/commands/location"
import { SHORTCUT_SWITCHER } from "../../../doc/commands/shortcuts"
import { AttributeType } from "../../../doc/text/attribute-registry"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { TextInput, type TextInputHandle } from "../../../org/kit/controls/text-input"
import { goRoundInside } from "../../../org/kit/layers/use-dialog-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { isForInputMethod } from "../../../org/platform/input-method"
import { isUrl } from "../../../org/text/find-urls"
import { isScriptAddress, schemeOf } from "../../../org/util/link-address"
import type { Caret } from "../../core"
import type { Responder } from "../../signals"
import { LinkSpan, type SpansHolder } from "./link-span"
import { FormPopup, TeaserPopup } from "./teaser"

/** The link editor. */
export class LinkPopup extends FormPopup<LinkSpan> implements Responder {
  static override stateKey = "LINK_POPUP"

  /** A new link would take the place of one that it touches. */
  canOpenForCaret(caret: Caret): boolean {
    const { editor, start, end } = caret
    return caret.stretched() && !editor.contentText.string.hasAttributeIntersecting(start, end, AttributeType.Link)
  }

  openForCaret(caret: Caret): boolean {
    return this.canOpenForCaret(caret) && this.openForcefully({ for: LinkSpan.fromCaret(caret, { href: "" }) })
  }

  /** Leaves no text selected: what is typed next would replace it. */
  override shutDown(): boolean {
    const target = this.opened() && this.target
    if (!target || !super.shutDown()) return false
    // Not if a press has sent the focus elsewhere.
    if (document.activeElement === target.editor.root) target.focus()
    return true
  }

  respondToBlur(): void {
    if (this.opened() && !platformFlags.mobileLayout) this.requestClose()
  }
}

export class LinkTeaserPopup extends TeaserPopup<LinkSpan> {
  static override stateKey = "LINK_TEASER_POPUP"
  readonly label = "Edit link"
  readonly shortcut = SHORTCUT_SWITCHER

  protected openFor(span: LinkSpan): void {
    LinkPopup.instance().openForcefully({ for: span })
  }

  respondToHover(hovered: SpansHolder): void {
    if (LinkSpan.missedIn(hovered)) this.respondToMouseLeave()
    else if (hovered.editor.writable) this.openGently({ for: LinkSpan.from(hovered) })
  }

  override get position(): [x: number, y: number] {
    return this.target.box.bottom.right.shift({ y: -22 }).absolute.tuple
  }
}

const startsWithHost = /^(localhost|[\p{L}\d_-]+(\.[\p{L}\d_-]+)+)(:\d+)?(?=$|[/?#])/iu

/** Without a scheme the browser would take the address for a path of our own site, or its host for the scheme. */
export const withScheme = (address: string) => (startsWithHost.test(address) ? `http://${address}` : address)

/** Why no link can have the address. */
function refusalOf(address: string): string | undefined {
  const scheme = schemeOf(address)
  if (scheme === "mailto" || scheme === "tel" || /^[^/:]+@/.test(address)) {
    return "Please type mail addresses and phone numbers into the text. They open from there."
  }
  // Any other address would lead to a page of our own site that doesn't exist. One to a script is not drawn, and the
  // link's text would vanish with it.
  const leadsSomewhere = scheme !== undefined || /^\/?#\//.test(address)
  if (!leadsSomewhere || isScriptAddress(address)) return "Please type a whole address, such as https://example.org."
}

/** Edits the text and the address of a link. */
export function LinkForm({ span }: { span: LinkSpan }) {
  const popup = LinkPopup.instance()
  const theme = useTheme()
  const [text, setText] = useState(span.text)
  const [href, setHref] = useState(() => addressForOthers(span.href))
  /** Whether the user has tried to apply what can't be. */
  const [isRefused, setRefused] = useState(false)
  const textField = useRef<TextInputHandle>(null)
  const hrefField = useRef<TextInputHandle>(null)
  useLayoutEffect(() => {
    setText(span.text)
    setHref(addressForOthers(span.href))
    setRefused(false)
    // At once, or the next letter would replace the selected text in the outline.
    ;(span.href ? textField : hrefField).current?.focus()
  }, [span])

  const isFilledIn = text.trim() !== "" && href.trim() !== ""
  const address = withScheme(href.trim())
  // If only the text is changed, the address stays as it was accepted before.
  const refusal = span.href && href === addressForOthers(span.href) ? undefined : refusalOf(address)
  const apply = () => {
    if (!text.trim() || refusal) {
      setRefused(true)
      ;(refusal ? hrefField : textField).current?.focus()
      return
    }
    popup.shutDown()
    span.update({ text: text.trim(), value: { href: addressToStore(address, text.trim()) } })
  }
  const unlink = () => {
    popup.shutDown()
    span.destroy()
  }
  const applyAtEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || isForInputMethod(event.nativeEvent)) return
    event.preventDefault()
    event.stopPropagation()
    apply()
  }

  const field = { autoSelect: true, autoComplete: "off", spellCheck: false, onKeyDown: applyAtEnter }
  const bare = { background: "none", textDecoration: "underline" }
  const textButton = {
    buttonStyle: ButtonStyle.Secondary,
    style: { ...bare, paddingLeft: 0, paddingRight: 0, boxShadow: "none", color: "inherit", cursor: "pointer" },
    hoverStyle: bare,
  }
  return (
    <div
      role="dialog"
      aria-label="Edit link"
      className={cssClass({ ...formLook, color: theme.menuTextColor })}
      onKeyDown={goRoundInside}
    >
      <label>
        Text
        <TextInput
          {...field}
          ref={textField}
          label="Text"
          value={text}
          error={isRefused && !text.trim() ? "Please type what the link shows." : null}
          onChange={event => setText(event.target.value)}
        />
      </label>
      <label>
        Link
        <TextInput
          {...field}
          ref={hrefField}
          label="Link"
          value={href}
          error={isRefused ? refusal : null}
          onChange={event => setHref(event.target.value)}
        />
      </label>
      <div className={cssClass({ display: "flex", alignItems: "center", gap: 12, marginTop: 4 })}>
        <Button {...textButton} onClick={() => popup.dismiss()}>
          Cancel
        </Button>
        <span style={{ flexGrow: 1 }} />
        {!isUrl(span.text) && (
          <Button {...textButton} onClick={unlink}>
            Unlink
          </Button>
        )}
        <Button
          buttonStyle={ButtonStyle.Primary}
          disabled={!isFilledIn}
          style={{ cursor: isFilledIn ? "pointer" : "default" }}
          onClick={apply}
        >
          Apply
        </Button>
      </div>
    </div>
  )
}

const formLook = { display: "grid", gap: 8, "& label": { display: "grid", gap: 4 } }
