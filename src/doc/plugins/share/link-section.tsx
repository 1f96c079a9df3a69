import { type MouseEvent, useEffect, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { TextInput, type TextInputHandle } from "../../../org/kit/controls/text-input"
import { ToggleRow } from "../../../org/kit/controls/toggle-row"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { phoneShell } from "../../../org/ports/touch"
import { copyTextToClipboard } from "../../../org/util/clipboard"
import type { Item } from "../../classes/item"
import { NOT_KNOWN_YET } from "../../classes/project-reference"
import { AccessLevel } from "../../model/access-level"
import { LevelChooser } from "./level-chooser"
import { removeLink, shareByLink } from "./share-actions"

const COPIED_SHOWS_FOR = 1000

/** The secret link: its switch, its address and its level. */
export function LinkSection({ item }: { item: Item }) {
  const level = item.sharedInfo?.getUrlSharingPermissionLevel()
  return (
    <>
      <ToggleRow on={Boolean(level)} onClick={() => (level ? removeLink(item) : shareByLink(item, AccessLevel.ADMIN))}>
        Share via secret link
      </ToggleRow>
      {level ? (
        <>
          <LinkAddress address={item.toDestination().projectReference.getSharedUrl() ?? NOT_KNOWN_YET} />
          <div className={row}>
            Anyone with this link:
            <LevelChooser
              label="Access by the link"
              adminLabel="Full access"
              level={level}
              onChoose={chosen => shareByLink(item, chosen)}
              unshare={{ subtext: "Disable link sharing", onSelect: () => removeLink(item) }}
            />
          </div>
        </>
      ) : (
        <div>Share this secret link to give people access to this bullet.</div>
      )}
    </>
  )
}

/** Without it the user would send a link that opens nothing on anybody else's machine. */
export function LocalAddressNote() {
  const { hostname } = new URL(pageGlobals.PUBLIC_URL || location.origin)
  if (!/^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname)) return null
  return (
    <div className={cssClass({ marginTop: 16, fontSize: 12, lineHeight: "16px" })}>
      This Plorin can be reached only from this computer, so its links open only here.
    </div>
  )
}

function LinkAddress({ address }: { address: string }) {
  if (address === NOT_KNOWN_YET) return <Spinner size={24} />
  if (!platformFlags.mobileLayout) return <CopyField address={address} />
  return (
    <>
      <a
        href={address}
        target="_blank"
        rel="noreferrer"
        className={cssClass({ display: "block", marginBottom: 12, color: "inherit", overflowWrap: "anywhere" })}
        onClick={event => openShareSheet(address, event) && event.preventDefault()}
      >
        {address}
      </a>
      <ShareSheetButton label="Share link" text={() => address} />
    </>
  )
}

function CopyField({ address }: { address: string }) {
  const field = useRef<TextInputHandle>(null)
  const [copies, setCopies] = useState(0)

  useEffect(() => {
    if (!copies) return
    const timer = setTimeout(() => setCopies(0), COPIED_SHOWS_FOR)
    return () => clearTimeout(timer)
  }, [copies])

  const copy = () => {
    // It selects the address, which shows what was copied.
    field.current?.focus()
    if (copyTextToClipboard(address)) setCopies(copies + 1)
    else ioc("messages").failure("The link couldn't be copied.")
  }

  return (
    <div className={row}>
      <TextInput ref={field} readOnly autoSelect label="Secret link" value={address} />
      <span role="status" className={cssClass({ fontSize: 12, whiteSpace: "nowrap", "&:empty": { marginLeft: -8 } })}>
        {copies > 0 && "Link Copied!"}
      </span>
      <Button type="button" buttonStyle={ButtonStyle.Primary} style={{ flexShrink: 0 }} onClick={copy}>
        Copy link
      </Button>
    </div>
  )
}

/** Hands a text to the phone's share sheet, or copies it where there is none. */
export function ShareSheetButton({ label, text }: { label: string; text(): string }) {
  const share = (event: MouseEvent) => {
    event.preventDefault()
    if (openShareSheet(text(), event)) return
    if (copyTextToClipboard(text())) ioc("messages").success("Copied to the clipboard.")
    else ioc("messages").failure("It couldn't be copied.")
  }
  return (
    <Button large type="button" aria-label={label} style={{ width: "100%" }} onClick={share}>
      <svg aria-hidden viewBox="0 0 24 24" width={16} height={16} fill="none" stroke="currentColor" strokeWidth={2}>
        <path d={platformFlags.android ? JOINED_CIRCLES : BOX_WITH_ARROW} />
      </svg>
    </Button>
  )
}

/** False when the platform has none. */
function openShareSheet(text: string, { currentTarget }: MouseEvent): boolean {
  const { x, y, width, height } = currentTarget.getBoundingClientRect()
  if (phoneShell.openMobileShareSheet(text, { x, y, width, height })) return true
  if (!navigator.share) return false
  // Closing the sheet counts as a failure too.
  navigator.share({ text }).catch(error => error.name === "AbortError" || reportLog(error))
  return true
}

const JOINED_CIRCLES =
  "M15 5a3 3 0 1 0 6 0a3 3 0 1 0-6 0M3 12a3 3 0 1 0 6 0a3 3 0 1 0-6 0M15 19a3 3 0 1 0 6 0a3 3 0 1 0-6 0M8.6 10.5l6.8-4M8.6 13.5l6.8 4"
const BOX_WITH_ARROW = "M8 9H4v13h16V9h-4M12 15V2M8 6l4-4 4 4"

const row = cssClass({ display: "flex", alignItems: "center", gap: 8, margin: "12px 0 0" })
